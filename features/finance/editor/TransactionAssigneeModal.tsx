/*
 * Lets the user pick one person as the assignee of a transaction, from two lists: members of the
 * group and the user's contacts. The outer component draws the frame and waits for the group; the
 * inner one loads and searches the people and marks the current choice. A confirmed choice goes
 * back through onChoose as a user id, or null, and then the dialog closes.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { useContacts } from '../../../app/account/live'
import { useGroup } from '../../../app/peers/live'
import { userPeer } from '../../../app/peers/peer'
import { capital } from '../../../app/texts'
import { useMembers } from '../../../ui/groups/members/members'
import { idOf, personOfContact, personOfPeer } from '../../../ui/groups/people-selection/selection'
import { UserSelectionPanel } from '../../../ui/groups/people-selection/UserSelectionPanel'
import type { PickablePeer } from '../../../ui/kit/components/fields/PeoplePicker'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'

/** Somebody of the group, or of one's contacts. */
export default function TransactionAssigneeModal({ isOpen, onClose, peer, ...choice }: DialogProps<'transactionAssignee'>) {
  const group = useGroup(peer.id)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      height="min(640px, 92vh)"
      isBare
      foot={null}
      titleFormattedMessageId="modals.transaction.assignee"
      testId="transaction-assignee-modal"
    >
      {group && <People group={group} onClose={onClose} {...choice} />}
    </ModalFrame>
  )
}

function People({
  group,
  chosen,
  onChoose,
  onClose,
}: { group: JsGroup } & Pick<DialogProps<'transactionAssignee'>, 'chosen' | 'onChoose' | 'onClose'>) {
  const intl = useIntl()
  const [search, setSearch] = useState('')
  const { members, isLoading, more } = useMembers(group, search)
  const contacts = useContacts()
  const chosenKey = chosen === null ? null : userPeer(chosen).key
  // Looks only at the members loaded for the current search. While the chosen person is not among
  // them, the mark falls to the entry in the contacts.
  const isMember = members.some(({ peerInfo }) => peerInfo.peer.key === chosenKey)
  // Builds one section of the panel. If the chosen colleague is also a contact, the members' entry
  // gets selected true and the contacts' entry false.
  const tab = (id: 'members' | 'contacts', people: readonly PickablePeer[]) => ({
    id,
    tabName: capital(intl.formatMessage({ id: `modals.transactionAssignee.${id}` })),
    // A colleague stands in both lists, but is chosen once.
    users: people.map((person) => ({ ...person, selected: person.key === chosenKey && (id === 'members' || !isMember) })),
    type: 'list' as const,
  })
  // What is chosen from the start is read once, so the members of a large group have to be there.
  if (isLoading && members.length === 0 && !search) return null
  return (
    <UserSelectionPanel
      isSingleSelect
      sections={[
        tab(
          'members',
          members.map(({ peerInfo }) => personOfPeer(peerInfo)),
        ),
        tab('contacts', contacts.map(personOfContact)),
      ]}
      onSearch={setSearch}
      onLoadMore={more}
      onConfirmClick={(key) => {
        // A key is turned back into a user id; without a string key the choice counts as empty and
        // null clears the assignee.
        onChoose(typeof key === 'string' ? idOf({ key, title: '' }) : null)
        onClose()
      }}
    />
  )
}
