/*
 * Lets contacts be chosen as the first members of a group. The search narrows the contacts, and
 * both the list and the button for choosing all work on what it leaves. The choice is kept in the
 * caller's selection, so it outlasts this step, which is unmounted when another one opens.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { useContacts } from '../../../app/account/live'
import { Button } from '../../kit/components/Button'
import { findNames } from '../../kit/text/search'
import { ChosenPeople, PeopleList } from '../people-selection/PeopleList'
import { PeopleSearch } from '../people-selection/PeopleSearch'
import { personOfContact, type Selection } from '../people-selection/selection'

/** Who belongs to the new group from the start. */
export function MembersStep({ selection, isInNetwork }: { selection: Selection; isInNetwork: boolean }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const contacts = useContacts()
  // Also the key of PeopleList, so each change of the text mounts the list anew.
  const [search, setSearch] = useState('')
  // A search of nothing but spaces counts as none and shows all contacts.
  const wanted = search.trim()
  // The search comes before the conversion, since it reads completeName from the contact itself.
  const people = (wanted ? findNames(wanted, contacts, ({ completeName }) => completeName) : contacts).map(personOfContact)
  // Also true for an empty list, so the button is disabled when the search finds nobody.
  const isAll = people.every(({ key }) => selection.has(key))
  return (
    <>
      <PeopleSearch
        value={search}
        onChange={setSearch}
        first={people[0]}
        selection={selection}
        placeholder={text('search.placeholder')}
        testId="createGroup-search"
      />
      <div className="flex justify-between pt-1">
        <Button
          size="small"
          disabled={isAll}
          // Adds those in sight to whoever was chosen before the search.
          onPress={() => selection.set([...people.filter(({ key }) => !selection.has(key)), ...selection.chosen])}
        >
          {text('modals.createGroup.selectAllRecipients')}
        </Button>
        <Button size="small" color="secondary" disabled={selection.chosen.length === 0} onPress={() => selection.set([])}>
          {text('modals.createGroup.clearAllRecipients')}
        </Button>
      </div>
      <div className="flex h-75">
        <PeopleList
          key={search}
          people={people}
          selection={selection}
          isGrid
          emptyText={text(isInNetwork ? 'modals.createGroup.membersLater' : 'invite.notFound')}
          testId="createGroup-contact"
        />
      </div>
      <ChosenPeople selection={selection} />
    </>
  )
}
