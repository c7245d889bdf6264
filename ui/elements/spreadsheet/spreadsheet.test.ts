import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { toXlsx } from './spreadsheet'

test('a workbook tells its title and when it was made, and names the part that does', async () => {
  const files = unzipSync(new Uint8Array(await (await toXlsx([['Name'], ['Sara']], 'Tasks', 'Project export')).arrayBuffer()))
  const read = (name: string) => strFromU8(files[name]!)
  expect(read('docProps/core.xml')).toMatch(/<dc:title>Project export<\/dc:title>.*W3CDTF">20\d\d-/)
  expect(read('_rels/.rels')).toContain('Target="docProps/core.xml"')
  expect(read('[Content_Types].xml')).toContain('PartName="/docProps/core.xml"')
})
