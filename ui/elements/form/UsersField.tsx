/*
 * Shows the people in a form answer as chips and lets a modal change the choice. The component
 * keeps no list of its own: ids are read from the answer's text on rendering, and removing a chip
 * or confirming the modal hands a whole new text to `onChange`. Only the first hundred ids are
 * looked up, while the rest appear as a count and stay in the answer when a chip is removed.
 */
import { useIntl } from 'react-intl'
import { useContacts } from '../../../app/account/live'
import { openModal } from '../../../app/modals'
import { localizeDigits } from '../../../app/texts'
import { idOf, personOfContact, personOfUser } from '../../groups/people-selection/selection'
import { box, FieldFrame, useField } from '../../kit/components/fields/field'
import { PeerChip } from '../../kit/components/fields/PeoplePicker'
import { useUsers } from '../../kit/hooks/entities'
import { AddPersonIcon } from '../../kit/icons'
import { MissingUsers } from './AnswerText'
import { readUserIds, writeUserIds } from './element'
import type { AnswerProps } from './FormField'
import { limitOf } from './rules'

/** Of what others may have sent in any number. */
const MOST_SHOWN = 100

/** People as chips; a press opens the list to choose from. */
export function UsersField(props: AnswerProps) {
  const intl = useIntl()
  const { frame, control, leave, isInvalid } = useField({ ...props, value: readUserIds(props.value) })
  const contacts = useContacts()
  const ids = readUserIds(props.value)
  const first = ids.slice(0, MOST_SHOWN)
  const users = useUsers({ ids: first })
  const isSingle = limitOf(props.element.ext?.maxUserCount) === 1
  const choose = () => {
    // Keyed by person, so somebody who is both chosen and a contact is listed once. The contact
    // comes later and replaces the user's entry.
    const people = new Map([...users.map(personOfUser), ...contacts.map(personOfContact)].map((person) => [person.key, person]))
    openModal('userSelection', {
      sections: [
        {
          id: 'users',
          tabName: '',
          type: 'grid',
          users: [...people.values()].map((one) => ({ ...one, selected: ids.includes(idOf(one)) })),
        },
      ],
      isSingleSelect: isSingle,
      modalTitleId: `modals.formSubmissions.${isSingle ? 'selectUser' : 'selectUsers'}`,
      onConfirmClick(chosen) {
        // The modal may hand over nothing, one key or several, and `flat` makes a list of each. A
        // key is one letter before the id, so "u42" becomes 42.
        const keys = [chosen ?? []].flat().map((key) => Number(key.slice(1)))
        // People who could not be loaded weren't in the list, so they stay chosen.
        const unseen = isSingle ? [] : ids.filter((id) => !people.has(`u${id}`))
        // With 5 and 7 stored, only 7 in the list, and u7 and u9 confirmed, the ids 5, 7, 9 are
        // written. In a single choice `unseen` is empty, so the new person replaces the old one.
        props.onChange(writeUserIds([...unseen, ...keys]))
        leave()
      },
    })
  }
  return (
    <FieldFrame {...frame}>
      <div className={box(isInvalid, 'flex-wrap gap-1.5 py-1.5 ps-2 pe-1')}>
        {users.map((user) => (
          <PeerChip
            key={user.id}
            peer={personOfUser(user)}
            {...(!props.disabled && { onRemove: () => props.onChange(writeUserIds(ids.filter((id) => id !== user.id))) })}
          />
        ))}
        {users.length < first.length && <MissingUsers />}
        {ids.length > first.length && (
          <span className="px-1 text-typo-secondary text-xs leading-8">+{localizeDigits(ids.length - first.length)}</span>
        )}
        <button
          {...control}
          type="button"
          disabled={props.disabled}
          onClick={choose}
          data-testid={props.testId}
          className="flex h-8 min-w-24 flex-1 items-center justify-between gap-2 rounded-md px-1 text-start text-typo-hint outline-none"
        >
          {ids.length === 0 ? intl.formatMessage({ id: `modals.formSubmissions.${isSingle ? 'selectUser' : 'selectUsers'}` }) : <span />}
          <AddPersonIcon color="secondary" className="w-5" />
        </button>
      </div>
    </FieldFrame>
  )
}
