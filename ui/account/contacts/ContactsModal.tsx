/*
 * Shows the contacts in a searchable list and opens a conversation on a press or on Enter. What is
 * typed narrows the list through a deferred copy, so that typing stays quick when there are many
 * people, while Enter searches with the text as it is at that moment. Each row follows the
 * presence and the verification of its own person.
 */
import { useDeferredValue, useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { useNavigate } from 'react-router'
import type { JsContact } from '../../../api'
import { useContacts } from '../../../app/account/live'
import { openModal } from '../../../app/modals'
import { usePresence, useUser } from '../../../app/peers/live'
import { userPeer } from '../../../app/peers/peer'
import { Button } from '../../kit/components/Button'
import { cx } from '../../kit/components/cx'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { PersonMark, useShared } from '../../kit/components/fields/PersonMark'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { SearchBar } from '../../kit/components/SearchBar'
import { VirtualList } from '../../kit/components/VirtualList'
import { getVerifiedInfo } from '../../kit/hooks/entities'
import { isTouch } from '../../kit/hooks/layout'
import { AddPersonIcon, ContactIcon, SuccessIcon } from '../../kit/icons'
import { findNames } from '../../kit/text/search'
import type { DialogProps } from '../../main/modals/dialog'
import { PERSON_ROW, PersonRow } from './PersonRow'

/** The people one knows: a press opens the conversation with them. */
export default function ContactsModal({ isOpen, onClose }: DialogProps<'contacts'>) {
  const intl = useIntl()
  const navigate = useNavigate()
  const contacts = useContacts()
  const [typed, setTyped] = useState('')
  // React may render the list with the previous text first and catch up afterwards. Spaces around
  // the text don't count, so a field with only spaces shows everybody.
  const query = useDeferredValue(typed.trim())
  // Without a text all contacts are returned as they are. Both the list and Enter go through this,
  // so they agree on the order and on who comes first.
  const find = (text: string) => (text ? findNames(text, contacts, ({ completeName }) => completeName) : contacts)
  const shown = find(query)
  // The names of all contacts are compared, not just of those shown, so a mark doesn't come and go
  // with the search. The memo hands over the same array until the contacts change.
  const isShared = useShared(useMemo(() => contacts.map(({ completeName }) => completeName), [contacts]))
  const open = (uid: number) => {
    // The dialog is closed before the page changes, for a press and for Enter alike.
    onClose()
    void navigate(`/im/u${uid}`)
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      height="40rem"
      isBare
      titleFormattedMessageId="modals.contacts.title"
      testId="contacts"
      onSubmit={() => {
        // The list may still be behind what was typed.
        const first = typed.trim() && find(typed.trim())[0]
        // With nothing typed, or nobody found, there is no first person and Enter does nothing.
        if (first) open(first.uid)
      }}
      foot={
        <Button fullWidth variant="tonal" startIcon={<AddPersonIcon className="w-5" />} onPress={() => openModal('addContact')}>
          {intl.formatMessage({ id: 'modals.contacts.addContact' })}
        </Button>
      }
    >
      {contacts.length > 0 && (
        <SearchBar
          value={typed}
          onChange={setTyped}
          // A phone's keyboard would cover the people.
          autoFocus={!isTouch()}
          className="mx-6 my-3 shrink-0"
          testId="contacts-search"
        />
      )}
      {shown.length > 0 ? (
        <VirtualList
          // What another search finds is shown from its beginning.
          key={query}
          items={shown}
          keyOf={({ uid }) => uid}
          rowHeight={PERSON_ROW}
          aria-label={intl.formatMessage({ id: 'modals.contacts.title' })}
        >
          {(contact) => <Contact contact={contact} isShared={isShared(contact.completeName)} onOpen={open} />}
        </VirtualList>
      ) : (
        <EmptyScreen
          picture={<ContactIcon className="w-12" color="disabled" />}
          text={intl.formatMessage({ id: contacts.length > 0 ? 'modal.contacts.notFound' : 'modals.contacts.empty' })}
        />
      )}
    </ModalFrame>
  )
}

/**
 * A component of its own, because hooks can't be called in a loop over the contacts; it also lets
 * a change of presence render just this row. Without a presence the line is left out.
 */
function Contact({ contact, isShared, onOpen }: { contact: JsContact; isShared: boolean; onOpen: (uid: number) => void }) {
  const presence = usePresence(userPeer(contact.uid))
  const isVerified = getVerifiedInfo(useUser(contact.uid)).showTick
  return (
    <PersonRow
      person={contact}
      line={presence && <span className={cx(presence.isOnline && 'text-primary')}>{presence.message}</span>}
      mark={
        <>
          {isShared && <PersonMark peerKey={`u${contact.uid}`} isShared className="min-w-12 truncate text-typo-secondary text-xs" />}
          {isVerified && <SuccessIcon color="primary" className="w-4 shrink-0" />}
        </>
      }
      onClick={() => onOpen(contact.uid)}
    />
  )
}
