// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../../api'
import { forgetDialog, keepDialog, keepFiles, leaveDialog, openWaiting, takeKept } from './kept'

const getGroup = vi.fn((): unknown => ({ isMember: true }))
applyOperations({ getGroup, createRandomId: () => '77' } as unknown as Partial<Operations>)

const written = (typed: object, more = {}) =>
  new Map([
    ['form', { typed, first: { due: 5 } }],
    ['more', { typed: more, first: {} }],
  ])
/** Opens again what the last page left. */
async function open() {
  const dialogs = await takeKept()
  for (const dialog of dialogs) openWaiting(dialog)
  return dialogs
}
const names = async () => (await open()).map(({ name }) => name)

test('what was written comes back with what the dialog was opened with, also a date that was taken away', async () => {
  expect(keepDialog('task', { gid: 7 }, written({ title: 'Plan', due: undefined }, { newItem: 'Door' }))).toBe(true)
  const [task] = await open()
  expect(task).toMatchObject({ name: 'task', fields: { gid: 7 } })
  expect(task!.written).toStrictEqual(written({ title: 'Plan', due: undefined }, { newItem: 'Door' }))
  forgetDialog('task')
  expect(await names()).toEqual([])
})

test.each([
  ['nothing is written', {}, {}, {}, false],
  ['a file was picked beside it', {}, { title: 'Plan' }, { picture: new File([], 'a.png') }, true],
  ['somebody waits for an answer', { onChoose() {} }, { title: 'Plan' }, {}, false],
])('not all is kept when %s', async (_, fields, typed, more, isOpenedAgain) => {
  expect(keepDialog('note', fields, written(typed, more))).toBe(false)
  expect(await names()).toEqual(isOpenedAgain ? ['note'] : [])
  forgetDialog('note')
})

test('what was written for a group is gone with the membership, but waits while the group is not known yet', async () => {
  keepDialog('task', { gid: 7 }, written({ title: 'Plan' }))
  getGroup.mockReturnValueOnce(null).mockReturnValueOnce(null)
  expect(await names()).toEqual([])
  expect(await names()).toEqual(['task'])
  getGroup.mockReturnValueOnce({ isMember: false })
  expect(await names()).toEqual([])
  expect(await names()).toEqual([])
})

test('what was written in a dialog whose code is missing waits for the next start, whatever the same dialog is opened for meanwhile', async () => {
  keepDialog('note', { id: 1 }, written({ title: 'Plan' }))
  leaveDialog('note')
  keepDialog('note', { id: 2 }, written({ title: 'Door' }))
  forgetDialog('note')
  expect(await open()).toMatchObject([{ name: 'note', fields: { id: 1 } }])
})

test('a picked file comes back under its own name, also where the browser stores only its bytes', async () => {
  const put = IDBObjectStore.prototype.put
  const refuse = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    if (value.file) throw new DOMException('refused', 'UnknownError')
    return put.call(this, value, key)
  })
  const plan = written({ plan: new File(['Dig'], 'plan.txt') })
  expect(await keepFiles({}, plan)).toBe(true)
  expect(keepDialog('task', {}, plan)).toBe(true)
  const task = (await open()).find(({ name }) => name === 'task')
  const { plan: file } = task!.written.get('form')!.typed as { plan: File }
  expect([file.name, file.size]).toEqual(['plan.txt', 3])
  refuse.mockRestore()
})
