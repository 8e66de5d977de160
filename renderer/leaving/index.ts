/** Knows what the user has made and not saved, and asks him before he loses it. */
export { askToLeave, cancelLeave, discardAndLeave, pendingLeave, saveAndLeave, type LesionsToSave } from './ask-to-leave.ts'
export { askAboutDrawingsAgain } from './drawings-question.ts'
export { followHeldWork, holdWork, takeWorkBack, useHeldWork } from './held-work.ts'
export { leaveCells, leavePlanes, leaveStudy, leaveWindow, losesWithStudy, provideLesions, replaceAdvancedWindow } from './leave.ts'
export { LeaveDialog } from './leave-dialog.tsx'
export { WorkToLose } from './work-list.tsx'
