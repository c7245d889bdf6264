/** A file that is dropped where nothing takes it would be opened by the browser. */
function refuse(event: DragEvent): void {
  if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'none'
}

export function followFiles(signal: AbortSignal): void {
  window.addEventListener('dragover', refuse, { signal })
  window.addEventListener('drop', refuse, { signal })
}
