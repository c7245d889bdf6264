import { tellFailure } from '../../../app/failures'
import { whenUpToDate } from '../../../app/history/up-to-date'
import { offerFile } from '../../../app/host'
import { tell, untell } from '../../../app/notices'
import type { UiPeer } from '../../../app/peers/peer'

/** Milliseconds, after which somebody would press once more. */
const PATIENCE = 700
const PREPARING = 'modals.fileDownload.preparing'

/**
 * Offers what a group holds as a file, once all of it is here: on a new device that takes its time, and the person is told so. `isMeant` may ask
 * him something about it before.
 */
export async function offerExport(
  peer: UiPeer,
  name: string,
  make: () => Promise<Blob>,
  failureId?: string,
  isMeant?: () => Promise<boolean>,
): Promise<void> {
  const startTelling = () => setTimeout(() => tell(PREPARING), PATIENCE)
  let timer = startTelling()
  try {
    await whenUpToDate(peer)
    if (isMeant) {
      clearTimeout(timer)
      untell(PREPARING)
      if (!(await isMeant())) return
      timer = startTelling()
    }
    offerFile(name, await make())
  } catch (error) {
    tellFailure(error, failureId)
  } finally {
    clearTimeout(timer)
    untell(PREPARING)
  }
}
