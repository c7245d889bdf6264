/*
 * Saves the submissions of a form as a CSV or XLSX file, limited to a range of days if one is
 * chosen. Submitting runs one chain within `save`: wait for what is still loading, read the
 * submissions, filter them, turn them into rows and offer the file. Nothing is written if the
 * filter leaves nothing, and the dialog says so instead.
 */
import { useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { readFeature } from '../../../app/features/group-items'
import { useUpToDate, whenUpToDate } from '../../../app/history/up-to-date'
import { offerFile } from '../../../app/host'
import { isGroupAdmin } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { capital } from '../../../app/texts'
import { fetchDivisions } from '../../../ui/elements/form/DivisionField'
import { elementsFor, FormFieldType } from '../../../ui/elements/form/element'
import { toCsv, toXlsx } from '../../../ui/elements/spreadsheet/spreadsheet'
import { useSaving } from '../../../ui/elements/use-saving'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useDefinition } from '../definition'
import type { FormState } from '../forms'
import { toRows } from './export'

const DAY = 86_400_000

/** The submissions of some days as a table for a spreadsheet. */
export default function FormExportModal({ isOpen, onClose, gid, format }: DialogProps<'formExport'>) {
  const intl = useIntl()
  const group = useGroup(gid)
  const { elements } = useDefinition(group)
  const peer = useMemo(() => groupPeer(gid), [gid])
  const isLoading = useUpToDate(peer) === 'loading'
  // `null` leaves the range open on that side, so with both unset there is no limit by date.
  const [start, setStart] = useState<number | null>(null)
  const [end, setEnd] = useState<number | null>(null)
  const [isEmpty, setEmpty] = useState(false)
  const { isBusy, save } = useSaving(onClose, 'menu.errors.UNKNOWN_ERROR')
  const exportAll = () => {
    void save(async () => {
      if (elements.some(({ type }) => type === FormFieldType.COUNTRY_DIVISION)) await fetchDivisions(peer)
      // Whatever still comes belongs into the file.
      await whenUpToDate(peer)
      // Read here and not through a hook, since a value from the render would date from before the
      // wait above.
      const submissions = (await readFeature<FormState>(gid))?.submissions ?? []
      // The last day counts as a whole.
      const isAdmin = isGroupAdmin(group)
      // Members get only their own submissions, whatever the dates. With `start` and `end` both at
      // T, a submission passes from T up to T + 86,399,999, which is one whole day.
      const chosen = submissions.filter(
        ({ date, senderId }) =>
          (isAdmin || senderId === Api.getUid()) && (start === null || date >= start) && (end === null || date < end + DAY),
      )
      // Set on each attempt that gets this far, so the message of an earlier empty one goes away
      // when the next finds something.
      setEmpty(chosen.length === 0)
      if (chosen.length === 0) return false
      // The columns depend on the role as well, just as the fields in the list of submissions do.
      const rows = await toRows(elementsFor(elements, isAdmin), chosen)
      const content =
        format === 'csv'
          ? new Blob([toCsv(rows)], { type: 'text/csv;charset=utf-8' })
          : await toXlsx(rows, 'Form Submissions', 'Form export')
      // The time in milliseconds keeps the names of successive exports apart.
      offerFile(`export-${Date.now()}.${format}`, content)
    })
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="never"
      titleFormattedMessageId="modals.formExport.modalTitle"
      onSubmit={exportAll}
      submitTextId="modals.formExport.submitButton"
      isBusy={isBusy || isLoading}
      testId="form-export"
    >
      <p className="mb-4 text-sm text-typo-secondary">{capital(intl.formatMessage({ id: 'modals.formExport.dateRangeTitle' }))}</p>
      <DateField labelId="modals.formExport.startDate" value={start} onChange={setStart} />
      <DateField labelId="modals.formExport.endDate" value={end} onChange={setEnd} />
      {isEmpty && (
        <p role="alert" className="text-error text-sm" data-testid="form-export-empty">
          {capital(intl.formatMessage({ id: 'modals.formExport.noSubErrorMessage' }))}
        </p>
      )}
    </ModalFrame>
  )
}
