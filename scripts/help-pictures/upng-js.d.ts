declare module 'upng-js' {
  type Image = { readonly width: number; readonly height: number }
  const UPNG: {
    decode(file: Uint8Array): Image
    /** The pixels of each frame. */
    toRGBA8(image: Image): ArrayBuffer[]
    encode(frames: readonly ArrayBuffer[], width: number, height: number, colours: number): ArrayBuffer
  }
  export default UPNG
}
