/*
 * Sets how many decimals the percentages in a group's charts have. The draft starts with the
 * group's present precision, and the radio buttons change just that draft. Saving writes it for
 * the group, and the button stays off until the choice differs.
 */
import { useGroup } from '../../../app/peers/live'
import { localizeDigits, percentText } from '../../../app/texts'
import { useSaving } from '../../../ui/elements/use-saving'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { getChartNumberPrecision, setChartNumberPrecision } from '../currency'

/**
 * Each number is both the id of an option and the decimals of its example: 200 / 3 reads as 67,
 * 66.7, 66.67 and 66.667 percent in turn, so that no two choices look alike. As 0 is a real
 * choice, the field's handler compares with null and doesn't test for a truthy value.
 */
const CHOICES = [0, 1, 2, 3]

/** How many decimals the percentages of a chart have, each choice shown as it looks. */
export default function ChartNumberPrecisionModal({ isOpen, onClose, peer }: DialogProps<'chartNumberPrecision'>) {
  const group = useGroup(peer.id)
  const { fields, set, hasChanges } = useDraft({ decimals: getChartNumberPrecision(group) })
  const { isBusy, save } = useSaving(onClose)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.dialogInfo.group.finance.numberPrecision"
      submitTextId="button.save"
      onSubmit={() => void save(() => setChartNumberPrecision(peer.id, fields.decimals))}
      isBusy={isBusy}
      hasChanges={hasChanges}
      isSubmitDisabled={!hasChanges}
      testId="precision-modal"
    >
      <RadioField
        labelId="modals.financeChartNumberPrecision.precision"
        options={CHOICES.map((id) => ({ id, label: localizeDigits(id), description: percentText(200 / 3, id) }))}
        value={fields.decimals}
        onChange={(decimals) => decimals !== null && set('decimals', decimals)}
        testId="precision"
      />
    </ModalFrame>
  )
}
