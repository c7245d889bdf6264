/*
 * Lets somebody pick people and invites them to a group together. What is typed goes into a search
 * store; it filters the contacts at once, and people found by the service follow below them. From
 * both, one person is worked out as the one meant, whom a save takes while nobody is chosen yet.
 * With people chosen, a save sends the invitations and closes the modal if nobody was refused;
 * otherwise the refused stay chosen and the reason shows in the foot.
 */
import { useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { useContacts } from '../../../app/account/live'
import { createSearch, findPeers } from '../../../app/chat/search'
import { openModal } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { useStore } from '../../../app/state'
import { SendButton } from '../../elements/SendButton'
import { Button } from '../../kit/components/Button'
import { Failure } from '../../kit/components/Failure'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { LinkIcon } from '../../kit/icons'
import { closestFirst, distanceOf, findNames } from '../../kit/text/search'
import type { DialogProps } from '../../main/modals/dialog'
import { reloadMembers } from '../members/members'
import { ChosenPeople, PeopleList } from '../people-selection/PeopleList'
import { PeopleSearch } from '../people-selection/PeopleSearch'
import { idOf, personOfContact, personOfPeer, useSelection } from '../people-selection/selection'
import { useRight } from '../right'
import { inviteAll } from './invite'
import { useMembership } from './membership'

/** Adds people to a group: contacts, and whoever the service finds. */
export default function InviteUserModal({ isOpen, onClose, gid }: DialogProps<'inviteUser'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const group = useGroup(gid)
  useRight(Boolean(group?.isMember), onClose)
  const contacts = useContacts()
  // The initializer runs once per mounted modal, so the store keeps its query and results between
  // renders. Finds that aren't users are dropped here, before anything below counts or ranks them.
  const [search] = useState(() =>
    createSearch(async (query) => (await findPeers(query)).filter(({ peerInfo }) => peerInfo.peer.type === 'user')),
  )
  const { query, results, isSearching } = useStore(search)
  // The search field, the list and the row of chosen people share this one selection, so a change
  // in one shows in the others.
  const selection = useSelection()
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  const known = useMemo(() => contacts.map(personOfContact), [contacts])
  // Blank input counts as none: two spaces become an empty string, and the whole contact list
  // shows.
  const wanted = query.trim()
  const people = wanted ? findNames(wanted, known, ({ title }) => title) : known
  const keys = new Set(people.map(({ key }) => key))
  // Whoever is listed as a contact isn't listed again as a find. The keys come from the filtered
  // contacts, not from all: if the service finds a contact whose title doesn't match the typed
  // text, he still appears, below the divider.
  const unknown = wanted ? results.map(({ peerInfo }) => personOfPeer(peerInfo)).filter(({ key }) => !keys.has(key)) : []
  const others = closestFirst(wanted, unknown, ({ title }) => title)
  // Takes all contacts and not just the matching ones, so typing alone doesn't change the list.
  // That matters because the ids are part of the query key in useMembership, where another list
  // means another lookup for a large group.
  const uids = useMemo(() => [...known, ...results.map(({ peerInfo }) => personOfPeer(peerInfo))].map(idOf), [known, results])
  const members = useMembership(group, uids)
  // Measures a title against the typed text, less being closer. Say the closest in meant is at 0
  // and a member already, and the next is at 1: the latter fails the comparison with meant[0], so
  // first is undefined and a save takes nobody. The meant[0] there exists, as find calls back only
  // for entries of the list.
  const distance = distanceOf(wanted)
  // While the service looks, those it found for fewer letters still stand there, and a Reza may come where only an Alireza is known.
  const meant = closestFirst(
    wanted,
    isSearching ? people.filter(({ title }) => distance(title) < 3) : [...people, ...others],
    ({ title }) => title,
  )
  // Where somebody is a member already, nobody with a name further off is meant.
  const first = meant.find((one) => !members.has(idOf(one)) && distance(one.title) === distance(meant[0]!.title))

  const save = async () => {
    if (selection.chosen.length === 0) {
      if (!wanted) return onClose()
      // Whoever only typed a name takes that person for chosen. Now he is, and shows.
      if (first) {
        // Nobody is chosen on this path, so toggling can only add. Clearing the query then brings
        // the whole contact list back.
        selection.toggle(first)
        search.setQuery('')
      }
      // This press invites nobody. The next one finds somebody chosen and sends the invitation, so
      // a guessed person is seen before he is invited.
      return
    }
    setBusy(true)
    // The map makes a new array, so reversing it leaves the order of the selection itself alone.
    // Single refusals come back in the result and don't throw, which is why no catch stands here.
    const { refused, reason } = await inviteAll(gid, selection.chosen.map(idOf).reverse())
    // Comes before the early return and whatever the refusals, since some may have joined while
    // others were turned down. Nobody waits for it.
    if (group?.asyncMembers) void reloadMembers(gid)
    // Busy stays set on this path, as the modal is closing. People who had joined meanwhile don't
    // count as refused, so they don't keep it open.
    if (refused.length === 0) return onClose()
    // Those who could not be invited stay chosen.
    selection.set(selection.chosen.filter((person) => refused.includes(idOf(person))))
    // The reason is a text id, which the foot hands to Failure. With refusals of several kinds
    // inviteAll names one: missing permission goes before a ban, and a ban before the general
    // error.
    setError(reason)
    setBusy(false)
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={selection.chosen.length > 0}
      isBusy={isBusy}
      width="xs"
      fullScreenBelow="sm"
      height="min(720px, 92vh)"
      isBare
      titleFormattedMessageId="invite.title"
      testId="invite-user-modal"
      foot={
        <>
          {error && <Failure error textId={error} className="w-full" />}
          <Button
            startIcon={<LinkIcon className="w-5" />}
            onPress={() => openModal('inviteUserByLink', { gid })}
            className="me-auto"
            data-testid="inviteUserModal-byLink"
          >
            {text('invite.inviteByLink')}
          </Button>
          <SendButton
            textId="button.save"
            isBusy={isBusy}
            disabled={selection.chosen.length === 0 && !(wanted && first)}
            onPress={() => void save()}
            data-testid="inviteUserModal-save"
          />
        </>
      }
    >
      <div className="flex min-h-0 flex-1 flex-col px-6 pt-3">
        <PeopleSearch
          value={query}
          onChange={search.setQuery}
          first={first}
          selection={selection}
          placeholder={text('search.placeholder')}
          isBusy={isSearching}
          testId="inviteUserModal-search-input"
        />
        <PeopleList
          key={wanted}
          people={others.length > 0 ? [...people, { caption: text('invite.userDivider') }, ...others] : people}
          selection={selection}
          isMember={(key) => members.has(Number(key.slice(1)))}
          emptyText={isSearching ? text('common.loading') : text('invite.notFound')}
          className="mt-2"
          testId={wanted ? 'inviteUserModal-searchResults' : 'inviteUserModal-contact'}
        />
        <ChosenPeople selection={selection} />
      </div>
    </ModalFrame>
  )
}
