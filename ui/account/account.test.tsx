// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type JsSession, type JsUser, type Operations } from '../../api'
import { closeAllModals, ModalStore, openModal } from '../../app/modals'
import { getMessages, loadTexts } from '../../app/texts'
import { show } from '../kit/testing'
import AddContactModal from './contacts/AddContactModal'
import DeleteAccountVerificationModal from './deletion/DeleteAccountVerificationModal'
import { hold } from './profile/crop'
import EditProfileModal, { nickProblem } from './profile/EditProfileModal'
import ActiveSessionsModal from './sessions/ActiveSessionsModal'
import { deviceName } from './sessions/device-name'
import { readAdminData } from './settings/admin-data'

/**
 * The signed-in user of these tests: its id is the one getUid gives, and its fields are what a
 * profile dialog starts from.
 */
const sara = {
  id: 1,
  name: 'Sara',
  surname: 'Ahmadi',
  completeName: 'Sara Ahmadi',
  nick: 'sara_a',
  about: null,
  placeholder: 'blue',
} as JsUser
/**
 * Holds the callback of the latest bindUser, so that a test can play the server and push a changed
 * user.
 */
let deliver: (user: JsUser) => void = () => {}
const api = {
  getUid: () => 1,
  getUser: () => sara,
  // The callback is only kept, not called at once: a component sees no change until a test calls
  // deliver.
  bindUser: (_uid: number, callback: typeof deliver) => {
    deliver = callback
    return { unbind() {} }
  },
  editMyName: vi.fn(async () => {}),
  editMyNick: vi.fn(async (_nick: string) => {}),
  preferencesPutString: () => {},
  editMyAbout: vi.fn(async () => {}),
  deleteAccount: vi.fn(async (_code: string, _password?: string) => {}),
  loadSessions: vi.fn(async () => [] as JsSession[]),
  terminateSession: vi.fn(async () => {}),
  findUsers: vi.fn(async (_phone: string) => [] as JsUser[]),
  addContact: vi.fn(async () => {}),
  getUserPeer: (id: number) => ({ type: 'user', id, key: `u${id}` }),
}

beforeAll(async () => {
  // The language has to be set before the texts are loaded, as the tests look for English
  // sentences such as "Wrong password".
  localStorage.setItem('prefs_language', 'en')
  await loadTexts()
})
beforeEach(() => {
  // Forgets the calls of earlier tests; otherwise a check such as not.toHaveBeenCalled would count
  // theirs, as the mocks are shared by the whole file.
  vi.clearAllMocks()
  applyOperations(api as unknown as Operations)
})
afterEach(() => {
  // The store of the modals outlives what a test renders, so a question left open would still be
  // open in the next test. It is closed while the components are mounted, hence act.
  act(closeAllModals)
  cleanup()
})

/**
 * Prints the current path, so that a test can look for a navigation like any other text.
 */
const Place = () => <output>{useLocation().pathname}</output>
const type = (id: string, value: string) => fireEvent.change(screen.getByTestId(id), { target: { value } })
/**
 * Answers the confirmation that is open. Yes runs its onConfirm; No runs nothing and just closes
 * it. The dialog under test stays, because its isOpen is a fixed prop and not taken from the
 * store.
 */
const answer = async (isYes: boolean) => {
  await waitFor(() => expect(ModalStore.getState().confirm?.isOpen).toBe(true))
  const { onConfirm } = ModalStore.getState().confirm!
  await act(async () => {
    if (isYes) onConfirm()
  })
  act(closeAllModals)
}

// Five to 32 characters are allowed, both ends included, and an empty name is no problem. The last
// name has eight characters, so its length is fine and only its letters are refused.
test.each([
  ['', null],
  ['abcd', 'length'],
  ['abcde', null],
  ['a'.repeat(32), null],
  ['a'.repeat(33), 'length'],
  ['with-hyphen', 'chars'],
  ['کاربر_یک', 'chars'],
])('the username "%s": %s', (nick, problem) => expect(nickProblem(nick)).toBe(problem && `modal.profile.errors.nick.${problem}`))

test('a profile that changes elsewhere leaves what was typed, and only that is saved', async () => {
  const onClose = vi.fn()
  show(<EditProfileModal isOpen onClose={onClose} />, getMessages())
  type('profile-nick', 'sara_new')
  // The surname was not touched and follows the change; the username was typed over, so
  // "elsewhere" must not replace it.
  act(() => deliver({ ...sara, surname: 'Karimi', nick: 'elsewhere' }))
  expect(screen.getByTestId('profile-surname')).toHaveProperty('value', 'Karimi')
  expect(screen.getByTestId('profile-nick')).toHaveProperty('value', 'sara_new')

  // Only the first save is refused. The second submit below gets the mock's usual success, so the
  // same dialog can then close.
  api.editMyNick.mockRejectedValueOnce({ tag: 'NICKNAME_BUSY', message: '' })
  fireEvent.click(screen.getByTestId('submit-button'))
  await answer(true)
  await screen.findByText(/duplicate username/)
  expect(onClose).not.toHaveBeenCalled()

  // With unsaved input, closing asks first, and a No leaves the dialog open.
  fireEvent.click(screen.getByTestId('close-modal'))
  await answer(false)
  expect(onClose).not.toHaveBeenCalled()

  fireEvent.click(screen.getByTestId('submit-button'))
  await answer(true)
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(api.editMyNick).toHaveBeenLastCalledWith('sara_new')
  // The surname in the field differs from the one at the start, but it came from the server and
  // was not typed, so it must not be sent.
  expect(api.editMyName).not.toHaveBeenCalled()
  expect(api.editMyAbout).not.toHaveBeenCalled()
})

test('a refused code stays in the field and says what is wrong with it', async () => {
  api.deleteAccount.mockRejectedValueOnce({ tag: 'PHONE_CODE_INVALID', message: '' })
  show(<DeleteAccountVerificationModal isOpen hasPassword={false} onClose={() => {}} />, getMessages())
  expect(screen.getByTestId('delete-account-submit')).toHaveProperty('disabled', true)
  // The digits are typed as Persian ones; the field turns them into 123, which is what the request
  // and the field are checked for below.
  type('delete-account-code', '۱۲۳')
  fireEvent.click(screen.getByTestId('delete-account-submit'))
  await screen.findByText('Code is invalid')
  // Without a password the code must be the only argument: a second one would fail this check.
  expect(api.deleteAccount).toHaveBeenCalledWith('123')
  expect(screen.getByTestId('delete-account-code')).toHaveProperty('value', '123')
})

test('an account with a password is deleted with the code and the password', async () => {
  api.deleteAccount.mockRejectedValueOnce({ tag: 'PASSWORD_INVALID', message: '' })
  show(<DeleteAccountVerificationModal isOpen hasPassword onClose={() => {}} />, getMessages())
  type('delete-account-code', '123')
  // The code alone is not enough here; the button waits for the password as well.
  expect(screen.getByTestId('delete-account-submit')).toHaveProperty('disabled', true)
  type('delete-account-password', 'secret')
  fireEvent.click(screen.getByTestId('delete-account-submit'))
  await screen.findByText('Wrong password')
  expect(api.deleteAccount).toHaveBeenLastCalledWith('123', 'secret')
})

test('a late answer does not stand under another number, and a contact is not added twice', async () => {
  // The first number is the beginning of the second, as happens when somebody pauses while typing.
  const people: Record<string, Partial<JsUser>> = {
    98912: { id: 2, completeName: 'Early', placeholder: 'red' },
    989122: { id: 3, completeName: 'Daniel', placeholder: 'red', isContact: true },
  }
  let answerLate: (users: JsUser[]) => void = () => {}
  const late = new Promise<JsUser[]>((resolve) => (answerLate = resolve))
  // The answer for 98912 stays open until answerLate is called. Any number that is not listed
  // finds Daniel, which the Enter steps below rely on.
  api.findUsers.mockImplementation((phone) => (phone === '98912' ? late : Promise.resolve([(people[phone] ?? people[989122]) as JsUser])))
  // Opens the list of contacts in the store, so that the end of the test can see that choosing a
  // person closes it, too.
  act(() => openModal('contacts'))
  show(
    <MemoryRouter>
      <AddContactModal isOpen onClose={() => {}} />
      <Place />
    </MemoryRouter>,
    getMessages(),
  )
  type('add-contact-phone', '98912')
  // The search starts only after a pause in typing. Without this wait the next number would cancel
  // it before it was sent, and no late answer would exist.
  await waitFor(() => expect(api.findUsers).toHaveBeenCalledWith('98912'))
  type('add-contact-phone', '989122')
  await screen.findByText('Daniel')
  // Answers the first number while the second stands in the field; the result must be dropped.
  await act(async () => answerLate([people[98912] as JsUser]))
  expect(screen.queryByText('Early')).toBeNull()

  // Enter right behind a number waits for its answer, and counts for no other number.
  const enter = () => fireEvent.submit(screen.getByTestId('add-contact-phone').closest('form')!)
  type('add-contact-phone', '98913')
  enter()
  // Typing on takes the Enter back. The answer for 989133 finds exactly one person, and still
  // nobody is opened.
  type('add-contact-phone', '989133')
  await waitFor(() => expect(api.findUsers).toHaveBeenCalledWith('989133'))
  expect(screen.queryByText('/im/u3')).toBeNull()
  type('add-contact-phone', '98913')
  enter()
  // Right after Enter the search has not even been sent, so nothing may have opened yet; the next
  // line waits until the answer leads to the conversation.
  expect(screen.queryByText('/im/u3')).toBeNull()
  await screen.findByText('/im/u3')
  // Daniel is a contact already: his conversation opens without a request to add him.
  expect(api.addContact).not.toHaveBeenCalled()
  expect(ModalStore.getState().contacts?.isOpen).toBe(false)

  // A short number may go on, until Enter says that it is whole.
  api.findUsers.mockResolvedValue([])
  // Eight digits are fewer than the ten from which an empty result is announced without Enter.
  type('add-contact-phone', '22334455')
  await waitFor(() => expect(api.findUsers).toHaveBeenCalledWith('22334455'))
  expect(screen.queryByText(/Nobody/)).toBeNull()
  enter()
  await screen.findByText(/Nobody/)
})

test('Escape still closes a dialog whose focused row is gone', async () => {
  const onClose = vi.fn()
  api.loadSessions.mockResolvedValueOnce([{ id: 7, holder: 'OTHER_DEVICE', appTitle: 'Phone', deviceTitle: '', authTime: 0 } as JsSession])
  show(<ActiveSessionsModal isOpen onClose={onClose} />, getMessages())
  const end = await screen.findByRole('button', { name: 'End session' })
  // fireEvent.click does not move the focus as a real click does, so it is set by hand. The
  // focused button then vanishes together with its row.
  act(() => end.focus())
  fireEvent.click(end)
  // What was written there and not sent goes, too.
  await waitFor(() => expect(ModalStore.getState().confirm?.isOpen).toBe(true))
  // The press alone ends nothing; the session is terminated only after the confirmation.
  expect(api.terminateSession).not.toHaveBeenCalled()
  await answer(true)
  await waitFor(() => expect(screen.queryByText('Phone')).toBeNull())
  // The keyboard comes back a moment later; a key pressed before would reach nobody.
  await waitFor(() => {
    // The active element is read anew at each try, since the focus may have moved in between.
    fireEvent.keyDown(document.activeElement!, { key: 'Escape' })
    expect(onClose).toHaveBeenCalled()
  })
})

test('the round window never leaves the picture', () => {
  const size = { width: 400, height: 200 }
  // At zoom 1 the window is as wide as the shorter side, 200, so its centre keeps 100 from each
  // edge. A zoom of 0.1 is raised to 1, and 0, 0 moves to 100, 100.
  expect(hold(size, { x: 0, y: 0, zoom: 0.1 })).toEqual({ x: 100, y: 100, zoom: 1 })
  // Zoom 2 halves the radius to 50, so the centre may go up to 400 - 50 = 350 and 200 - 50 = 150.
  expect(hold(size, { x: 399, y: 190, zoom: 2 })).toEqual({ x: 350, y: 150, zoom: 2 })
})

test('data of the administrators: entries are read, anything else is left out', () => {
  const read = (admin_data: string) => readAdminData({ admin_data })
  // The number 3 comes out as text; null and the entry without a value are dropped without
  // spoiling the rest.
  expect(read('[{"key":"Floor","value":3},null,{"key":"x"}]')).toEqual([{ key: 'Floor', value: '3' }])
  // Broken JSON, null and an object that is no list each give an empty list instead of an error.
  for (const text of ['{', 'null', '{"key":"a"}']) expect(read(text)).toEqual([])
})

// Edge also names Chrome and Safari, and an iPhone also names Mac OS X, so the more specific name
// has to win. A title that is no browser's is shown as it is.
test.each([
  [
    'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0 Safari/537.36 Edg/126.0',
    'Edge, Windows',
  ],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) AppleWebKit/605.1 (KHTML, like Gecko) Version/17.5 Safari/604.1', 'Safari, iOS'],
  ['Office computer', 'Office computer'],
])('%s is shown as %s', (title, name) => expect(deviceName(title)).toBe(name))
