/*
 * Shows an amount of money with its direction, day and title. The item doesn't carry its currency:
 * TransactionMessageView takes it from the settings of the group that is open in the chat, so it
 * has to be rendered inside a chat context. TransactionPicture is the small form, which needs
 * nothing but the data.
 */
import { useIntl } from 'react-intl'
import { Api } from '../../../../api'
import type { UiMessage } from '../../../../app/messages/message'
import { setting } from '../../../../app/peers/group'
import { isGroupPeer } from '../../../../app/peers/peer'
import { decimalText, formatDateByLocale, localizeDigits, numberText } from '../../../../app/texts'
import { timeHere } from '../../../elements/entry-day'
import { ArrowDownLeftIcon, ArrowUpRightIcon, TransactionIcon } from '../../../kit/icons'
import { useChat } from '../../chat-context'
import { MessageText } from '../../text/MessageText'
import { type CardData, lineOf } from './data'

/**
 * Fallback that completes the text id of the currency's name when the chat gives none.
 */
const TOMAN = 365

/** Money that came in or went out. */
export function TransactionMessageView({ data, message }: { data: CardData; message?: UiMessage }) {
  const intl = useIntl()
  // There may be no target, and a peer need not be a group; both leave the group empty and lead to
  // the fallback currency.
  const peer = useChat().target()?.peer
  const group = peer && isGroupPeer(peer) ? Api.getGroup(peer.id) : null
  // The setting counts in finance groups alone. An empty or zero setting is passed over as well,
  // because of the "||".
  const currency = (group?.type === 'finance' && setting(group, 'meta-currency')) || TOMAN
  // The day of the entry. The message shows itself when it was written.
  const day =
    timeHere({ transaction_date: lineOf(data.transaction_date), transaction_clock: lineOf(data.transaction_clock) }) ?? message?.fullDate
  // Anything but exactly 'IN' is drawn as money going out, a missing type included.
  // TransactionPicture below makes the same choice, so the two must be changed together.
  const isIncome = data.type === 'IN'
  const Arrow = isIncome ? ArrowDownLeftIcon : ArrowUpRightIcon
  // Full CSS values, because the same string goes into the inline style of the amount and into
  // color-mix for the pale disc behind the arrow, where a bare name such as "primary" would not be
  // a colour.
  const color = isIncome ? 'var(--color-primary)' : 'var(--color-error)'
  return (
    <div className="min-w-52 py-1">
      <div className="flex items-center gap-3">
        <span
          className="flex size-11 shrink-0 items-center justify-center rounded-full"
          style={{ background: `color-mix(in oklab, ${color} 14%, transparent)` }}
        >
          <Arrow color={color} />
        </span>
        <span className="min-w-0">
          <bdi className="block font-bold text-base leading-6" style={{ color }}>
            {numberText(decimalText(data.amount))}&nbsp;
            {intl.formatMessage({ id: `modals.currencySelect.currencies.${currency}`, defaultMessage: ' ' })}
          </bdi>
          {day && (
            <span className="block text-(--quiet) text-xs leading-4">
              {localizeDigits(formatDateByLocale(day, 'YYYY/MM/DD', 'jYYYY/jMM/jDD'))}
            </span>
          )}
        </span>
      </div>
      {lineOf(data.title) && <MessageText text={lineOf(data.title)} className="mt-1.5 text-sm leading-5" />}
    </div>
  )
}

/** Money, and which way it went. */
export function TransactionPicture({ data }: { data: CardData }) {
  // The icons here get the short colour names of the kit, as no CSS is built from them.
  const Arrow = data.type === 'IN' ? ArrowDownLeftIcon : ArrowUpRightIcon
  return (
    <span className="flex">
      <TransactionIcon color="primary" />
      <Arrow className="w-4" color={data.type === 'IN' ? 'primary' : 'error'} />
    </span>
  )
}
