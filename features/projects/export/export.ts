/*
 * Reads a project's tasks in the order of its lists and offers them as a CSV or XLSX file. The
 * offer gets two functions, one that asks about confidential tasks and one that makes the file.
 * They share a flag that the question sets and the making reads, so the question has to be
 * answered first.
 */
import { Api } from '../../../api'
import { readFeature } from '../../../app/features/group-items'
import { ask } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { loadPeople } from '../../../app/peers/people'
import { offerExport } from '../../../ui/elements/spreadsheet/offer'
import { toCsv, toXlsx } from '../../../ui/elements/spreadsheet/spreadsheet'
import { type CompiledTask, isConfidentialProjectGroup, type ProjectState } from '../model'
import { compileProject } from '../use-project'
import { toBlocks, toLines } from './table'

/** All tasks that the own user may see, from the archive too, with their people known by name. */
async function readTasks(gid: number) {
  const state = await readFeature<ProjectState>(gid)
  const group = Api.getGroup(gid)
  if (!state || !group) throw new Error('There is no such project')
  const { lists, tasks: mixed } = compileProject(state, group, Api.getUid())
  const places = new Map(lists.map(({ rid }, place) => [rid, place]))
  const placeOf = ({ listId }: CompiledTask) => places.get(listId ?? '') ?? lists.length
  // With three lists the places are 0 to 2, and a task whose list isn't found gets 3 and comes
  // last. Sorting is stable, so tasks of one list keep their order.
  const tasks = [...mixed].sort((a, b) => placeOf(a) - placeOf(b))
  await loadPeople(tasks.flatMap(({ memberIds }) => memberIds))
  return { group, tasks }
}

/** Offers all tasks of a project as a file. Whoever sends it to others may have forgotten that some are confidential. */
export async function exportProject(gid: number, format: 'csv' | 'xlsx'): Promise<void> {
  let isWhole = false
  const isMeant = async () => {
    const { group, tasks } = await readTasks(gid)
    const count = isConfidentialProjectGroup(group) ? tasks.filter(({ isConfidential }) => isConfidential).length : 0
    const include = () => {
      isWhole = true
    }
    if (count === 0) return true
    const question = { id: 'modals.confirm.exportConfidential', values: { count } }
    // Choosing to include them counts as a yes through the flag, whatever ask itself gives then.
    // Leaving them out keeps the flag false.
    return (await ask(question, { answerId: 'button.leaveOut', other: { answerId: 'button.include', run: include } })) || isWhole
  }
  const make = async () => {
    // Read again, since tasks may have changed while the question was open.
    const { group, tasks: all } = await readTasks(gid)
    const tasks = isWhole || !isConfidentialProjectGroup(group) ? all : all.filter(({ isConfidential }) => !isConfidential)
    return format === 'csv'
      ? new Blob([toCsv(await toLines(tasks, group))], { type: 'text/csv;charset=utf-8' })
      : toXlsx(await toBlocks(tasks, group), 'Project Tasks', 'Project export')
  }
  await offerExport(groupPeer(gid), `export-${Date.now()}.${format}`, make, undefined, isMeant)
}
