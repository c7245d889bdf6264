// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { applyOperations, type JsUser, type Operations } from '../../../../api'
import { exactName } from '../../../../app/peers/people'
import { show } from '../../testing'
import { PersonMark, useShared } from './PersonMark'

afterEach(cleanup)

/**
 * The first three share a name, each for one case: a user name, only a number, and neither. The
 * fourth has a name of her own and so needs no number.
 */
const people = [
  { id: 1, completeName: 'Omid Kaveh', nick: 'omid', phones: [] },
  { id: 2, completeName: 'Omid Kaveh', nick: null, phones: [{ number: '98912', title: '' }] },
  { id: 3, completeName: 'Omid Kaveh', nick: null, phones: [] },
  { id: 4, completeName: 'Negar', nick: null, phones: [] },
] as unknown as readonly JsUser[]

const List = () => {
  const isShared = useShared(people.map(({ completeName }) => completeName))
  return people.map(({ id, completeName }) => <PersonMark key={id} peerKey={`u${id}`} isShared={isShared(completeName)} />)
}

test('people of one name are told apart by user name or number, in lists and before money or rights go', () => {
  const onUserVisible = vi.fn()
  applyOperations({
    getUser: (uid: number) => people.find(({ id }) => id === uid),
    bindUser: () => ({ unbind() {} }),
    onUserVisible,
  } as unknown as Operations)
  show(<List />)
  // Two marks for four people: the third and fourth have nothing to show. The number comes out in
  // Persian digits.
  expect(screen.getAllByTestId('person-mark').map(({ textContent }) => textContent)).toEqual(['@omid', '+۹۸۹۱۲'])
  // Only of those who need one the number is asked for.
  expect(onUserVisible.mock.calls).toEqual([[expect.objectContaining({ id: 3 })]])
  // The user name is wrapped in a left-to-right isolate, so its @ keeps its place inside
  // right-to-left text. With nothing to add, the bare name is returned.
  expect([1, 3].map(exactName)).toEqual(['Omid Kaveh (\u2066@omid\u2069)', 'Omid Kaveh'])
})
