import type { JsUploadProgress } from '../../api'
import { LARGEST_KEPT_FILE } from '../../api/limits'
import { tellRefusal } from '../refusals'

const underWay = new Set<string>()

/** Notes where an upload stands. Only large files matter: of others there are copies, which are sent by the next start, too. */
export function noteUpload(id: string, file: Blob, state: JsUploadProgress['state']): void {
  if (state === 'Uploading' && file.size > LARGEST_KEPT_FILE) underWay.add(id)
  else if (underWay.delete(id) && state === 'NotUploading') void tellChanged(file)
}

/** Says so where a file wasn't sent because it has changed. Its owner is in another program then, so this stays until it was read. */
export async function tellChanged(file: Blob): Promise<void> {
  try {
    await file.slice(0, 1).arrayBuffer()
  } catch {
    tellRefusal({ textId: 'file.changed', words: file instanceof File ? file.name : '' })
  }
}

/** Whether a file is on its way that goes with the page. */
export const hasUnkeptUploads = (): boolean => underWay.size > 0
