import { expect, test } from 'vitest'
import { toUiContent } from './content'

test('a file name reads as what the file is', () => {
  const document = { header: 3, name: 'photo\u202egpj.exe', fileId: '1', accessHash: '2', fileSize: 10 }
  const look = { user: () => null, group: () => null, fileUrl: () => '' }
  expect(toUiContent(document, look)).toMatchObject({ content: 'document', fileName: 'photogpj.exe', fileExtension: 'exe' })
})

test('a place that is on no map is shown as something unknown', () => {
  const place = (latitude: number, longitude: number) => {
    const rawJson = JSON.stringify({ dataType: 'location', data: { location: { latitude, longitude } } })
    return toUiContent({ header: 4, rawJson }, { user: () => null, group: () => null, fileUrl: () => '' }).content
  }
  expect([place(35.7, 51.4), place(1e308, 1e308), place(0, 181)]).toEqual(['location', 'unsupported', 'unsupported'])
})
