import { LARGEST_KEPT_FILE } from '../../api/limits'

const underWay = new Set<string>()

/** Notes where an upload stands. Only large files matter: others are sent by the next start, too. */
export function noteUpload(id: string, { size }: Blob, isUnderWay: boolean): void {
  if (isUnderWay && size > LARGEST_KEPT_FILE) underWay.add(id)
  else underWay.delete(id)
}

/** Whether a file is on its way that goes with the page. */
export const hasUnkeptUploads = (): boolean => underWay.size > 0
