import { expect, test } from 'vitest'
import { toUiContent } from './content'

test('a file name reads as what the file is', () => {
  const document = { header: 3, name: 'photo\u202egpj.exe', fileId: '1', accessHash: '2', fileSize: 10 }
  const look = { user: () => null, group: () => null, fileUrl: () => '' }
  expect(toUiContent(document, look)).toMatchObject({ content: 'document', fileName: 'photogpj.exe', fileExtension: 'exe' })
})
