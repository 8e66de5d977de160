declare module 'dcmjs' {
  type Logger = { setLevel(level: 'silent', persist: boolean): void }
  export const log: Logger & { getLogger(name: string): Logger }
}
