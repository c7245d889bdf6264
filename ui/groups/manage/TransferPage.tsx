/*
 * Offers one choice out of two kinds: a member who becomes the owner, or a group under which this
 * one is put. Both are entries of the same panel and differ by their key, which is parsed on
 * confirming to pick the right question. After that `run` gives the key to `transfer`, which does
 * the work for either kind. The page reports that it is done once this has succeeded.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type GroupTypeName, type JsGroup } from '../../../api'
import { mustBeOnline } from '../../../app/account/online'
import { reasonOf } from '../../../app/failures'
import { ask } from '../../../app/modals'
import { peerFromKey } from '../../../app/peers/peer'
import { exactName } from '../../../app/peers/people'
import { useRequest } from '../../kit/hooks/request'
import { reloadMembers, useMembers } from '../members/members'
import { personOfPeer } from '../people-selection/selection'
import { UserSelectionPanel, type UserSelectionSection } from '../people-selection/UserSelectionPanel'
import { useTypeText } from '../type-text'
import { transfer } from './transfer'

const MANAGEMENT = 'modals.dialogInfo.dialogManagement.'
const TEXTS = `${MANAGEMENT}bodies.transferOwnership.`

/** Networks lie in organisations, all other groups in networks. */
const above = (type: GroupTypeName): 'organ' | 'network' | null => (type === 'organ' ? null : type === 'network' ? 'organ' : 'network')

/** Whose the group shall be. */
export function TransferPage({ group, hasAccount, onDone }: { group: JsGroup; hasAccount: boolean; onDone: () => void }) {
  const intl = useIntl()
  const typeText = useTypeText()
  // Goes to useMembers alone; the places below aren't narrowed by it here.
  const [search, setSearch] = useState('')
  const { members, more } = useMembers(group, search)
  const around = above(group.type)
  // Only groups the user belongs to, without the present parent, where a move would change
  // nothing. With parentId 5 and memberships in networks 5 and 8, a channel is offered just "g8".
  // An organ has nothing above it and gets an empty list.
  const places = around
    ? Api.getGroupsByType(around)
        .filter(({ id, isMember }) => isMember && id !== group.parentId)
        .map(({ id, name, avatar, placeholder }) => ({ key: `g${id}`, title: name, avatar, placeholder }))
    : []
  // The present owner and deleted people can't take the group over, so they are left out.
  const sections: UserSelectionSection[] = [
    {
      id: 'currentDialogUsersTab',
      tabName: typeText(`${TEXTS}members`, group.type),
      type: 'list',
      users: members
        .filter(({ peerInfo }) => !peerInfo.isDeleted && peerInfo.peer.id !== group.ownerId)
        .map(({ peerInfo }) => personOfPeer(peerInfo)),
    },
  ]
  // Places come before the members; without any, their tab is missing altogether.
  if (places.length > 0)
    sections.unshift({
      id: `${around}s`,
      tabName: intl.formatMessage({ id: `${TEXTS}${around === 'organ' ? 'organizations' : 'networks'}` }),
      type: 'list',
      users: places,
    })
  const { isBusy, error, run } = useRequest('The group was not handed over', async (key: string) => {
    // Stands before the first request, so if it throws, nothing of the group has been changed yet.
    mustBeOnline()
    await transfer(group, key)
    // Not awaited: the page is done without waiting for the fresh list.
    if (group.asyncMembers) void reloadMembers(group.id)
    onDone()
  })
  return (
    <UserSelectionPanel
      sections={sections}
      headerElement={
        hasAccount && (
          <div className="mb-3 rounded-lg bg-background-backgroundLight px-4 py-3 text-sm text-typo-secondary leading-6">
            <p>{intl.formatMessage({ id: 'modals.dialogInfo.dialogManagement.text1' })}</p>
            <p>{intl.formatMessage({ id: 'modals.dialogInfo.dialogManagement.text2' })}</p>
          </div>
        )
      }
      onSearch={setSearch}
      onLoadMore={more}
      isSingleSelect
      forcedSelect
      pending={isBusy}
      errorMessageId={
        error ? reasonOf(error, error.tag === 'NO_PERMISSION' ? `${MANAGEMENT}onlyAdmins` : 'commonErrors.UNKNOWN') : undefined
      }
      onConfirmClick={async (key) => {
        const peer = peerFromKey(String(key))
        if (peer?.type !== 'user') {
          // It is as open to its new neighbours as it was to the old ones, who may have been fewer.
          const network = places.find((place) => place.key === key)?.title ?? ''
          const question = { id: 'modals.confirm.moveInternal', values: { name: group.name, network } }
          // Without accessInParent the move starts unasked. `transfer` sets only the new parent
          // here and leaves that access as it is, which is why an open group needs the question.
          if (!group.accessInParent || (await ask(question))) void run(String(key))
          return
        }
        const heir = exactName(peer.id)
        // Handing over also takes the group out of its parent, so the question names that parent.
        // Where there is none, or its name isn't known, the plain question about the ownership is
        // asked.
        const network = group.parentId ? Api.getGroup(group.parentId)?.name : undefined
        const question = {
          id: `modals.confirm.${network ? 'transferFromNetwork' : 'transferOwnership'}`,
          values: { name: group.name, heir, network: network ?? '' },
        }
        if (await ask(question, { answerId: 'button.transferOwnership' })) void run(String(key))
      }}
    />
  )
}
