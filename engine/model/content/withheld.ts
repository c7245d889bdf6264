import { LOCK, WITHHELD } from '../../../api/items'
import type { Content } from './content'
import { rawJson } from './json-kinds'

/** Whether only the place of a message came, since it is hidden from the own user: it counts nowhere, and nobody is called to it. */
export const isWithheld = (content: Content): boolean =>
  content.kind === 'service' ? content.compatText === LOCK : content.kind === 'task' && !!rawJson(content)?.includes(`"${WITHHELD}":true`)
