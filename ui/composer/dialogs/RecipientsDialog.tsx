/*
 * Lets somebody choose conversations and hands them to onSend. The search narrows what is offered
 * but leaves the selection alone, so people found by different searches can be gathered one after
 * another. Sending runs through useSaving, which supplies the busy state that the frame and the
 * send button show.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { ask } from '../../../app/modals'
import { capital, localizeDigits } from '../../../app/texts'
import { useSaving } from '../../elements/use-saving'
import { ChosenPeople, PeopleList } from '../../groups/people-selection/PeopleList'
import { PeopleSearch } from '../../groups/people-selection/PeopleSearch'
import { useSelection } from '../../groups/people-selection/selection'
import { Button } from '../../kit/components/Button'
import { CancelButton, ModalFrame } from '../../kit/components/ModalFrame'
import { findNames } from '../../kit/text/search'
import { type Recipient, recipients } from './recipients'

/** Chooses the conversations that something goes to. */
export function RecipientsDialog({
  isOpen,
  onClose,
  titleId,
  sendId,
  withSavedMessages = false,
  onSend,
  testId,
}: {
  isOpen: boolean
  onClose: () => void
  titleId: string
  sendId: string
  withSavedMessages?: boolean
  /** Gets them in the order in which they were chosen. When it fails, the dialog stays as it is. */
  onSend: (chosen: Recipient[]) => void | Promise<void>
  testId: string
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Taken once when the dialog is first drawn, so the list doesn't change its order or contents
  // while somebody is choosing from it.
  const [offered] = useState(() => recipients({ withSavedMessages }))
  const selection = useSelection()
  const [search, setSearch] = useState('')
  // Blanks alone count as no search, and the full list is shown.
  const wanted = search.trim()
  const { isBusy, save } = useSaving(onClose)
  // The first of these also goes to the search field as its first match. The list is keyed by the
  // search text, so a new search mounts it afresh instead of carrying over its state from the
  // previous results.
  const shown = wanted ? findNames(wanted, offered, ({ title }) => title) : offered
  const count = selection.chosen.length

  const send = () => {
    // The selection has the latest choice in front, hence the reversal: C, B, A goes out as A, B,
    // C. It is copied first because reverse works in place and would turn round the selection's
    // own array. A key that isn't among those offered is dropped.
    const chosen = [...selection.chosen].reverse().flatMap(({ key }) => offered.find((one) => one.key === key) ?? [])
    // The async wrapper makes an error that onSend throws at once into a rejected promise, so save
    // meets both kinds of failure in the same way.
    void save(async () => onSend(chosen))
  }
  // Closing with somebody chosen asks first, except while sending: isBusy then answers canClose
  // before the question is reached.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={count > 0}
      canClose={() => isBusy || ask('message.sendToNobody', { answerId: 'message.dontSend' })}
      isBusy={isBusy}
      width="xs"
      fullScreenBelow="sm"
      height="min(680px, 92vh)"
      isBare
      titleFormattedMessageId={titleId}
      testId={testId}
      foot={
        <>
          <CancelButton />
          <Button
            variant="contained"
            isBusy={isBusy}
            disabled={count === 0}
            onPress={send}
            data-testid="recipients-send"
            className="min-w-24"
          >
            {capital(text(sendId))}
            {count > 0 && ` (${localizeDigits(count)})`}
          </Button>
        </>
      }
    >
      <div className="flex min-h-0 flex-1 flex-col px-6 pt-3">
        <PeopleSearch
          value={search}
          onChange={setSearch}
          first={shown[0]}
          selection={selection}
          placeholder={text('search.placeholder')}
          testId="recipients-search"
        />
        <PeopleList key={search} people={shown} selection={selection} isGrid className="mt-2 min-h-60" testId="recipient" />
        <ChosenPeople selection={selection} />
      </div>
    </ModalFrame>
  )
}
