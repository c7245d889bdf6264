import { expect, test } from 'vitest'
import type { JsGroup } from '../../../api'
import type { UiMessage } from '../../../app/messages/message'
import { canWriteIn, onlyTalk } from './DialogRootChatModal'

test('the talk of a group leaves out its items, their changes and the discussions about them', () => {
  const messages = [
    { rid: 'text', content: { content: 'text' } },
    { rid: 'album', content: { content: 'json', dataType: 'album' } },
    { rid: 'task', content: { content: 'json', dataType: 'task' } },
    { rid: 'change', content: { content: 'servicegroupact' } },
    { rid: 'comment', content: { content: 'text' }, parentId: 'task' },
  ] as UiMessage[]
  expect(onlyTalk(messages).map(({ rid }) => rid)).toEqual(['text', 'album'])
})

const KEY = 'meta-project-guest-can-send-message'
test.each([
  ['a member of a finance group', 'finance', false, {}, true],
  ['a member of a project', 'project', false, {}, true],
  ['a member, where the project leaves talk to administrators', 'project', false, { [KEY]: 'false' }, false],
  ['an administrator there', 'project', true, { [KEY]: 'false' }, true],
])('%s', (_, type, canEditAdmins, ext, expected) =>
  expect(canWriteIn({ type, canEditAdmins, ext, members: [] } as unknown as JsGroup)).toBe(expected),
)
