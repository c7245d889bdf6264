/*
 * The stored counts carry no project id, so a number used up by one project is used up for the
 * others under that key too.
 */
import { lasting } from '../../../api/lasting'
import { openModal } from '../../../app/modals'
import { readStoredJson, writeStored } from '../../../app/storage/local'

const SHOWN = lasting('account', 'simple-card-recommender-count')
const COUNTS = [100, 200, 400, 600, 800]

/** Offers small cards once at each of some numbers of archived tasks. */
export function suggestSimpleCards(gid: number, archived: number): void {
  if (!COUNTS.includes(archived)) return
  const shown = readStoredJson<unknown>(SHOWN, [])
  // Anything stored that isn't a list counts as nothing shown yet.
  const counts = Array.isArray(shown) ? shown : []
  if (counts.includes(archived)) return
  writeStored(SHOWN, JSON.stringify([...counts, archived]))
  openModal('simpleCardRecommender', { gid })
}
