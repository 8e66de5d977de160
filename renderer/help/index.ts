export { HelpModal } from './window/help-modal.tsx'
