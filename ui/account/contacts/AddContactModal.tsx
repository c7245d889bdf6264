import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { useNavigate } from 'react-router'
import { Api, type JsUser } from '../../../api'
import { tellFailure } from '../../../app/failures'
import { closeModal } from '../../../app/modals'
import { request } from '../../../app/own-requests'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { CodeField } from '../../kit/components/fields/CodeField'
import { useKept } from '../../kit/components/fields/draft'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Spinner } from '../../kit/components/Spinner'
import { AddPersonIcon, ChatIcon, SearchIcon } from '../../kit/icons'
import type { DialogProps } from '../../main/modals/dialog'
import { PERSON_ROW, PersonRow } from './PersonRow'

const SEARCH_AFTER = 300
/** Fewer digits may be no number yet, unless somebody presses Enter behind them: some countries have shorter ones. */
const WHOLE = 10

type Found = { phone: string; users?: readonly JsUser[]; hasFailed?: boolean }

/** The users with a phone number, asked for once typing pauses. */
function usePhoneSearch(phone: string): { found: Found | null; isSearching: boolean } {
  const [found, setFound] = useState<Found | null>(null)
  useEffect(() => {
    if (!phone) return setFound(null)
    let isCurrent = true
    const timer = setTimeout(async () => {
      const answer = await Api.findUsers(phone).then(
        (users) => ({ users }),
        (error: unknown) => {
          console.error('The search for a phone number failed', error)
          return { hasFailed: true }
        },
      )
      // The number may have been changed while the answer was on its way.
      if (isCurrent) setFound({ phone, ...answer })
    }, SEARCH_AFTER)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [phone])
  return { found, isSearching: phone !== '' && found?.phone !== phone }
}

/** Finds somebody by phone number and begins the conversation. */
export default function AddContactModal({ isOpen, onClose }: DialogProps<'addContact'>) {
  const intl = useIntl()
  const navigate = useNavigate()
  const [phone, setPhone] = useKept('phone', '')
  const { found, isSearching } = usePhoneSearch(phone)
  // Those of the number before are nobody's that was typed since.
  const users = found?.phone === phone ? (found.users ?? []) : []
  const only = users.length === 1 ? users[0] : undefined
  // Enter comes before the answer where somebody types quickly.
  const [isAwaited, setAwaited] = useState(false)

  const add = ({ id, isContact }: JsUser) => {
    if (!isContact) request('addContact', [id, phone]).catch((error) => tellFailure(error))
    void navigate(`/im/${Api.getUserPeer(id).key}`)
    onClose()
    closeModal('contacts')
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each answer
  useEffect(() => {
    if (isAwaited && only) add(only)
  }, [isAwaited, only])

  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      height="30rem"
      isBare
      titleFormattedMessageId="modals.addContact.title"
      testId="add-contact"
      onSubmit={() => setAwaited(true)}
    >
      <CodeField
        labelId="modals.addContact.textFieldPlaceholder"
        value={phone}
        onChange={(typed) => {
          setPhone(typed)
          setAwaited(false)
        }}
        // "0049 (0)151 76543210" has sixteen digits.
        maxLength={18}
        autoFocus
        // Numbers of others would stay in the browser after signing out.
        autoComplete="off"
        start={<SearchIcon color="secondary" className="w-5" />}
        unit={isSearching && <Spinner className="size-5" />}
        className="px-6 pt-3"
        testId="add-contact-phone"
      />
      <div className="min-h-0 flex-1 overflow-y-auto pb-4">
        {users.map((user) => (
          <div key={user.id} style={{ height: PERSON_ROW }}>
            <PersonRow
              person={user}
              onClick={() => add(user)}
              end={user.isContact ? <ChatIcon color="primary" className="w-6" /> : <AddPersonIcon color="primary" className="w-6" />}
            />
          </div>
        ))}
        {found && !isSearching && users.length === 0 && (found.hasFailed || isAwaited || phone.length >= WHOLE) && (
          <EmptyScreen text={intl.formatMessage({ id: found.hasFailed ? 'menu.errors.UNKNOWN_ERROR' : 'modals.addContact.nobody' })} />
        )}
      </div>
    </ModalFrame>
  )
}
