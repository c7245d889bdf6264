import { createContext, type ReactNode, useContext } from 'react'
import { Heading } from 'react-aria-components/Heading'
import { useIntl } from 'react-intl'
import { asRead } from '../../../api/direction'
import { LONGEST_SHOWN_TEXT, withoutHeaps } from '../../../api/limits'
import { capital } from '../../../app/texts'
import { ArrowBackIcon, CloseIcon } from '../icons'
import { cutOff } from '../text/cut-off'
import { useKitTexts } from '../texts'
import { cx } from './cx'
import { IconButton } from './IconButton'

export interface ModalHeaderProps {
  titleFormattedMessageId?: string
  /** A title that is no fixed text, such as a name. */
  title?: ReactNode
  closeHandler?: () => void
  hideCloseIcon?: boolean
  backHandler?: () => void
  /** Buttons between title and close button. */
  actions?: ReactNode
  className?: string
}

/** Names the conversation that a dialog belongs to, once another one is open below it. */
export const ElsewhereContext = createContext<ReactNode>(null)

/** Others may have written it, and it has one line. */
const shortened = (title: ReactNode) => (typeof title === 'string' ? asRead(withoutHeaps(title.slice(0, LONGEST_SHOWN_TEXT))) : title)

/** The title row of a dialog: way back, title, close button. */
export function ModalHeader({
  titleFormattedMessageId,
  title,
  closeHandler,
  hideCloseIcon,
  backHandler,
  actions,
  className,
}: ModalHeaderProps) {
  const intl = useIntl()
  const text = useKitTexts()
  const elsewhere = useContext(ElsewhereContext)
  return (
    <div className={cx('flex min-h-10 shrink-0 items-center gap-4 px-6 pt-5 pb-1', className)}>
      {backHandler && (
        <IconButton edge="start" size="small" aria-label={text('back')} data-testid="back-button" onPress={backHandler}>
          <ArrowBackIcon />
        </IconButton>
      )}
      {titleFormattedMessageId || title || elsewhere ? (
        <Heading slot="title" className="typography-body1 min-w-0 flex-1 font-bold text-typo-primary">
          <span
            dir={typeof title === 'string' ? 'auto' : undefined}
            // The program's own words are read to their end; what others have written has one line.
            className={cx(
              'page-side block',
              titleFormattedMessageId ? 'text-balance' : typeof title === 'string' ? cutOff(title) : 'truncate',
            )}
          >
            {titleFormattedMessageId ? capital(intl.formatMessage({ id: titleFormattedMessageId })) : shortened(title)}
          </span>
          {elsewhere && <span className="block truncate font-normal text-sm text-typo-secondary">{elsewhere}</span>}
        </Heading>
      ) : (
        <span className="flex-1" />
      )}
      {actions}
      {!hideCloseIcon && (
        <IconButton
          edge="end"
          size="small"
          aria-label={text('close')}
          tooltip={false}
          data-testid="close-modal"
          className="-my-1"
          onPress={closeHandler}
        >
          <CloseIcon />
        </IconButton>
      )}
    </div>
  )
}
