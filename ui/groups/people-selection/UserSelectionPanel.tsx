import { type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import type { PickablePeer } from '../../kit/components/fields/PeoplePicker'
import { ModalFoot } from '../../kit/components/ModalFrame'
import { Tabs } from '../../kit/components/Tabs'
import { Typography } from '../../kit/components/Typography'
import { findNames } from '../../kit/text/search'
import { ChosenPeople, PeopleList } from './PeopleList'
import { PeopleSearch } from './PeopleSearch'
import { useSelection } from './selection'

export interface UserSelectionItem extends PickablePeer {
  /** Chosen from the start. */
  selected?: boolean
}

export interface UserSelectionSection {
  id: string
  tabName: ReactNode
  users: readonly UserSelectionItem[]
  /** Rows, or three to a line. */
  type?: 'list' | 'grid'
}

export interface UserSelectionProps {
  sections?: readonly UserSelectionSection[]
  /** Gets the keys of the chosen ones; where only one may be chosen, that key or nothing. */
  onConfirmClick?: (chosen: string[] | string | undefined) => void
  isSingleSelect?: boolean
  pending?: boolean
  /** Saving needs somebody to be chosen. */
  forcedSelect?: boolean
  errorMessageId?: string
  headerElement?: ReactNode
  /** Asks for more people when the end of the list comes near. */
  onLoadMore?: () => void
  /** For lists that aren't here as a whole: the caller looks for more people. */
  onSearch?: (text: string) => void
}

/** Keys that are numbers come first and in order, all others the latest first, as callers know it. */
const keysOf = (chosen: readonly PickablePeer[]): string[] => Object.keys(Object.fromEntries(chosen.map(({ key }) => [key, true])))

/** Search, chips, lists under tabs, and the button that hands out who was chosen. Stands in a dialog without padding. */
export function UserSelectionPanel({
  sections = [],
  onConfirmClick,
  isSingleSelect,
  pending,
  forcedSelect,
  errorMessageId,
  headerElement,
  onLoadMore,
  onSearch,
}: UserSelectionProps) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const selection = useSelection(
    sections.flatMap(({ users }) => users.filter(({ selected }) => selected)),
    isSingleSelect,
  )
  const [search, setSearch] = useState('')
  const wanted = search.trim()
  const [tab, setTab] = useState(sections[0]?.id ?? '')
  const section = sections.find(({ id }) => id === tab) ?? sections[0]
  if (!section)
    return <p className="px-6 py-12 text-center text-sm text-typo-secondary">{capital(text('modals.userSelection.nothingToShow'))}</p>
  const people = wanted ? findNames(wanted, section.users, ({ title }) => title) : section.users
  const confirm = () => {
    const keys = keysOf(selection.chosen)
    onConfirmClick?.(isSingleSelect ? keys[0] : keys)
  }
  return (
    <>
      <div className="flex min-h-0 flex-1 flex-col px-6 pt-3">
        {headerElement}
        <PeopleSearch
          value={search}
          onChange={(typed) => {
            setSearch(typed)
            onSearch?.(typed)
          }}
          first={people[0]}
          selection={selection}
          placeholder={text('search.placeholder')}
          testId="userSelection-search"
        />
        {errorMessageId && (
          <Typography role="alert" variant="caption" color="error" className="px-2 pt-2">
            {text(errorMessageId)}
          </Typography>
        )}
        {sections.length > 1 && (
          <Tabs
            items={sections.map(({ id, tabName }) => ({ id, label: tabName }))}
            value={section.id}
            onChange={setTab}
            isFullWidth
            className="shrink-0"
          />
        )}
        <PeopleList
          key={`${section.id} ${wanted}`}
          people={people}
          selection={selection}
          isGrid={section.type !== 'list'}
          onEndReached={onLoadMore}
          className="mt-2 min-h-60"
          testId="userSelection-person"
        />
        <ChosenPeople selection={selection} />
      </div>
      <ModalFoot>
        <Button
          variant="contained"
          isBusy={pending}
          disabled={forcedSelect && selection.chosen.length === 0}
          onPress={confirm}
          data-testid="userSelection-save"
        >
          {text('button.save')}
        </Button>
      </ModalFoot>
    </>
  )
}
