import { createValue } from '../state'

/** How much of the conversation list the engine has loaded, 0 to 100. */
export const DialogsProgressStore = createValue(0)
