import { untilFilesTaken } from '../../../app/picked-files'
import { whenSeen } from './hands'

/** A file that is dropped where nothing takes it would be opened by the browser. */
function refuse(event: DragEvent): void {
  if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'none'
}

/** For whoever saves: runs at once, or when the files are there that were picked until now. */
export function afterFiles(run: () => void): void {
  const taken = untilFilesTaken()
  if (taken) void taken.then(() => whenSeen(() => afterFiles(run)))
  else run()
}

function putOff(event: SubmitEvent): void {
  if (!untilFilesTaken()) return
  event.preventDefault()
  event.stopImmediatePropagation()
  afterFiles(() => (event.target as HTMLFormElement).requestSubmit())
}

export function followFiles(signal: AbortSignal): void {
  window.addEventListener('dragover', refuse, { signal })
  window.addEventListener('drop', refuse, { signal })
  window.addEventListener('submit', putOff, { signal, capture: true })
}
