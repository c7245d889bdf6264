/*
 * Takes back files from a form's receiver when they belong to answers that only administrators may
 * see. The fields of the answer are split into hidden and shared ones, and the files sent along
 * with it are checked against both.
 */
import { writeJson } from '../api/exact-json'
import { answersForAdmins } from '../api/form-answers'
import { type Data, itemIn, readContent, record, rowsIn, textOf } from './contents'
import { deletionOf } from './deletion'
import { elementsOf, findGroup, memberOf } from './groups'
import { type MessageRow, tellIn } from './messages'
import { readMap } from './people'
import { isFileOfAnswer } from './rights'
import type { Service } from './service'

/**
 * What only administrators see in a form, only they get as a file. Some programs send each file to whoever has given the answers: he loses
 * those that such an answer names.
 */
export function keepFilesOfAdmins(service: Service, item: MessageRow): void {
  // The chat's name is a letter followed by the group's number, so 'g12' gives 12.
  const group = item.data_type === 'wg_form' ? findGroup(service, Number(item.chat.slice(1))) : undefined
  if (!group) return
  const hidden = answersForAdmins(elementsOf(group))
  const content = readContent(item.content)
  if (hidden.size === 0 || content.$ !== 'JsonMessage') return
  const fields = rowsIn(record(itemIn(content).data?.content).fields)
  const named = (isHidden: boolean) => writeJson(fields.filter(({ tag }: Data) => hidden.has(textOf(tag)) === isHidden))
  const [theirs, shared] = [named(true), named(false)]
  const files = service.store.all<MessageRow>(
    'SELECT * FROM messages WHERE chat = ? AND parent = ? AND data_type IS NULL AND receiver != sender AND is_deleted = 0',
    ...[item.chat, item.rid],
  )
  for (const file of files) {
    // A file's id is looked up in the written JSON of the fields. One that a shared field names
    // too stays with the receiver.
    const isTheirs = isFileOfAnswer(readMap(file.ext)) && theirs.includes(`${file.rid}`) && !shared.includes(`${file.rid}`)
    if (!isTheirs || memberOf(service, group.id, file.receiver!)?.is_admin) continue
    // With the sender as receiver, the query above no longer finds this file, so a second run
    // leaves it alone.
    service.store.run('UPDATE messages SET receiver = sender WHERE chat = ? AND rid = ?', file.chat, file.rid)
    // The row was read before the update and still holds the former receiver, who is told that the
    // file is gone.
    tellIn(service, file.chat, [file.receiver!], deletionOf(file.chat, [file]))
  }
}
