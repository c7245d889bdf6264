// @vitest-environment jsdom
import { beforeAll, expect, test, vi } from 'vitest'
import { applyOperations, type ConnectState, type JsGroup, type Operations } from '../../api'
import { ModalStore } from '../modals'
import { NoticeStore } from '../notices'
import { ToldStore } from '../refusals'
import { capital, formatText, loadTexts } from '../texts'
import { askToJoin, join } from './join'

beforeAll(() => loadTexts('en'))

test('who presses a group that he is joining already comes into it, and reads of no failure', async () => {
  applyOperations({
    bindConnectState: (deliver: (state: ConnectState) => void) => {
      deliver('online')
      return { unbind() {} }
    },
    // joinInSight opens the group for this tag alone; any other would end in tellFailure and never
    // reach open.
    joinGroup: () => Promise.reject({ tag: 'USER_ALREADY_JOINED', message: '' }),
  } as unknown as Partial<Operations>)
  const open = vi.fn()
  const asked = askToJoin({ id: 5, name: 'Cyclists' } as JsGroup, open)
  // The promise settles only after the question is answered, so the press must come before the
  // await.
  ModalStore.getState().confirm!.onConfirm()
  await asked
  expect(open).toHaveBeenCalledOnce()
  expect(NoticeStore.getState()).toEqual([])
})

test('who follows an invitation that was revoked reads so, and is not asked whether to join', async () => {
  vi.stubGlobal('fetch', async () => Response.json({}, { status: 404 }))
  // With 32 characters the token counts as an invitation; with 31 it would be looked up as a
  // public name. Nobody answers here, so a question would leave this await hanging.
  await join('0'.repeat(32), vi.fn())
  expect(ToldStore.getState()).toContain(capital(formatText('invite.errors.INVALID_INVITE_TOKEN')))
})
