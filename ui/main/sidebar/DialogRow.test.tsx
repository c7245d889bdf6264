// @vitest-environment jsdom
import '../../kit/testing'
import { cleanup } from '@testing-library/react'
import { expect, test } from 'vitest'
import { applyOperations, type JsDialog, type JsPeerInfo } from '../../../api'
import { getMessages, loadTexts } from '../../../app/texts'
import { show } from '../../kit/testing'
import { DialogRow } from './DialogRow'

test('a last message without words of its own never leaves a name alone', async () => {
  await loadTexts('en')
  // Stands in for the live bindings: the row subscribes while it is drawn, so each needs something
  // with an unbind to call.
  const bound = () => ({ unbind() {} })
  // With uid 1 as the person, a sender u1 reads as "You" and Anna, u2, by her title.
  applyOperations({ getUid: () => 1, getGroup: () => null, getUser: () => null, bindGroup: bound, bindUser: bound, bindTyping: bound })
  const anna = { peer: { type: 'user', id: 2, key: 'u2' }, title: 'Anna' } as JsPeerInfo
  const meetings = { peer: { type: 'group', id: 3, key: 'g3' }, title: 'Meetings' } as JsPeerInfo
  // Draws one row anew and gives back its text. Spans are joined without spaces, hence
  // 'Anna:Hello'.
  const line = (text: string, sender: JsPeerInfo | null = anna, header: string | null = null) => {
    cleanup()
    const dialog = { peer: meetings, type: 'meeting', text, header, showSender: true, sender, date: '', counter: 0, parentId: null }
    const { container } = show(
      <DialogRow dialog={dialog as unknown as JsDialog} isCurrent={false} isActive={false} isSelected={false} />,
      getMessages(),
    )
    return container.textContent
  }
  expect(line('Hello')).toContain('Anna:Hello')
  expect(line('')).toContain('Anna did something new')
  expect(line('', { ...anna, peer: { type: 'user', id: 1, key: 'u1' } })).toContain('You did something new')
  // In a network, whose row names the group in which it was said.
  expect(line('', anna, 'Site')).toContain('Site:Anna did something new')
  // Without a sender there is no name to build a sentence from, so the line stays empty and the
  // header is dropped with it.
  expect(line('', null, 'Site')).not.toContain('Site')
})
