import { strFromU8, unzipSync } from 'fflate'
import { afterEach, expect, test, vi } from 'vitest'
import { Api, type JsUser } from '../../../api'
import { loadPeople, personCell } from './cells'
import { toXlsx } from './spreadsheet'

afterEach(() => vi.restoreAllMocks())

test('a table names people who have left, and one whose account is gone keeps nobody else from their name', async () => {
  const known = new Map([[1, 'Sara']])
  const user = (uid: number) => (known.has(uid) ? ({ completeName: known.get(uid) } as JsUser) : null)
  vi.spyOn(Api, 'getUser').mockImplementation(user)
  const load = vi.spyOn(Api, 'loadAndGetUser').mockImplementation(async (uid) => {
    if (uid === 3) throw new Error('There is no such user')
    known.set(uid, 'Daniel')
    return user(uid)!
  })
  await loadPeople([1, 2, 3, 2])
  expect([1, 2, 3, null].map(personCell)).toEqual(['Sara', 'Daniel', '', ''])
  expect(load).toHaveBeenCalledTimes(2)
})

test('a workbook tells its title and when it was made, and names the part that does', async () => {
  const files = unzipSync(new Uint8Array(await (await toXlsx([['Name'], ['Sara']], 'Tasks', 'Project export')).arrayBuffer()))
  const read = (name: string) => strFromU8(files[name]!)
  expect(read('docProps/core.xml')).toMatch(/<dc:title>Project export<\/dc:title>.*W3CDTF">20\d\d-/)
  expect(read('_rels/.rels')).toContain('Target="docProps/core.xml"')
  expect(read('[Content_Types].xml')).toContain('PartName="/docProps/core.xml"')
})
