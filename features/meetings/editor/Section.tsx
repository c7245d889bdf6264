/*
 * Draws a titled block with an icon, whatever children it gets and, if `onAdd` is given, a button
 * beside the title. The title is formatted once and names the region, the heading and, after the
 * word for adding, the button, so that several such buttons in one view can be told apart by a
 * screen reader.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { AddIcon } from '../../../ui/kit/icons'
import { Icon, type IconName } from '../../../ui/kit/icons/Icon'

/** A part of a meeting under its name. Without `onAdd` there is nothing to add. */
export function Section({
  titleId,
  icon,
  onAdd,
  addText,
  children,
}: {
  /**
   * The id of a message, not the text itself. The button's test id is made from it too.
   */
  titleId: string
  icon: IconName
  /**
   * `false` is allowed so that a caller can write `canEdit && invite`.
   */
  onAdd?: (() => void) | false | undefined
  /** In place of "add". */
  addText?: string
  /**
   * May be missing; then the heading stands alone.
   */
  children?: ReactNode
}) {
  const intl = useIntl()
  const title = intl.formatMessage({ id: titleId })
  return (
    <section aria-label={title} className="flex flex-col gap-2 border-dividerBorder border-t pt-4 pb-5">
      <div className="flex min-h-8 items-center gap-2">
        <Icon name={icon} color="secondary" className="w-5" />
        <h3 className="min-w-0 flex-1 truncate font-medium text-sm text-typo-primary">{capital(title)}</h3>
        {onAdd && (
          <Button
            variant="tonal"
            size="small"
            startIcon={<AddIcon className="w-4" />}
            aria-label={`${intl.formatMessage({ id: 'modals.meeting.add' })}: ${title}`}
            data-testid={`add-button-${titleId}`}
            onPress={onAdd}
          >
            {addText ?? intl.formatMessage({ id: 'modals.meeting.add' })}
          </Button>
        )}
      </div>
      {children}
    </section>
  )
}
