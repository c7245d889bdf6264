import { tellFailure } from '../../../app/failures'
import { whenUpToDate } from '../../../app/history/up-to-date'
import { offerFile } from '../../../app/host'
import { tell, untell } from '../../../app/notices'
import type { UiPeer } from '../../../app/peers/peer'

/** Milliseconds, after which somebody would press once more. */
const PATIENCE = 700
const PREPARING = 'modals.fileDownload.preparing'

/** Offers what a group holds as a file, once all of it is here: on a new device that takes its time, and the person is told so. */
export async function offerExport(peer: UiPeer, name: string, make: () => Promise<Blob>, failureId?: string): Promise<void> {
  const timer = setTimeout(() => tell(PREPARING), PATIENCE)
  try {
    await whenUpToDate(peer)
    offerFile(name, await make())
  } catch (error) {
    tellFailure(error, failureId)
  } finally {
    clearTimeout(timer)
    untell(PREPARING)
  }
}
