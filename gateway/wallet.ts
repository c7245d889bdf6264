import { randomInt } from 'node:crypto'
import { WalletAccount } from '../engine/schema/chosen-numbers'
import { WalletChanged } from '../engine/schema/updates'
import { tell } from './changes'
import { findGroup, memberOf } from './groups'
import { displayName, findUser, notEndless } from './people'
import { type Context, refuse, type Service } from './service'
import type { Store } from './store'

// Play money: it moves between the accounts of this gateway and comes from a payment page of its own.

export const TENANT = 'KAJ'
export const CURRENCY = 'IRR'

export interface AccountRow {
  number: string
  user: number
  grp: number | null
  balance: number
  description: string
  is_closed: number
}

const digits = (count: number): string => Array.from({ length: count }, () => randomInt(10)).join('')

export const newNumber = (): string => `1${digits(11)}`
export const newReference = (): string => digits(12)

export function openAccount(service: Service, user: number, description: string, group?: number): AccountRow {
  return service.store.get<AccountRow>(
    'INSERT INTO accounts (number, user, grp, description) VALUES (?, ?, ?, ?) RETURNING *',
    newNumber(),
    user,
    group,
    description,
  )!
}

/** A user's own accounts; the first one comes by itself. */
export function accountsOf(service: Service, user: number): AccountRow[] {
  const found = service.store.all<AccountRow>(
    'SELECT * FROM accounts WHERE user = ? AND grp IS NULL AND is_closed = 0 ORDER BY number',
    user,
  )
  return found.length > 0 ? found : [openAccount(service, user, 'کیف پول')]
}

export const findAccount = (service: Service, number: string): AccountRow | undefined =>
  service.store.get<AccountRow>('SELECT * FROM accounts WHERE number = ? AND is_closed = 0', number)

/**
 * What is paid to somebody who has deleted his account would be nobody's. Accounts of groups stay, whoever opened them. Each start does it, too:
 * older versions left such accounts open.
 */
export function closeLeftAccounts(store: Store): void {
  const left = 'grp IS NULL AND is_closed = 0 AND user IN (SELECT id FROM users WHERE is_deleted = 1)'
  store.run(`UPDATE vouchers SET status = 'INACTIVE' WHERE account IN (SELECT number FROM accounts WHERE ${left})`)
  store.run(`UPDATE accounts SET is_closed = 1 WHERE ${left}`)
}

export const accountRecord = (service: Service, row: AccountRow): WalletAccount =>
  WalletAccount({
    tenantCode: TENANT,
    username: service.store.get<{ phone: string | null }>('SELECT phone FROM users WHERE id = ?', row.user)?.phone ?? '',
    accountNumber: row.number,
    currencyCode: CURRENCY,
    status: 'ACTIVE',
    balance: `${row.balance}`,
    tenantName: 'کاج',
    description: row.description,
    type: row.description,
    isVirtual: false,
    typeCode: 'WAL_BAL',
  })

export function tellWallet(service: Service, user: number): void {
  tell(service, [user], WalletChanged({ accounts: accountsOf(service, user).map((row) => accountRecord(service, row)) }))
}

/** A whole number of rials, as clients write it. */
export const amountIn = (text: string): number => {
  const amount = /^\d{1,15}$/.test(text.trim()) ? Number(text) : 0
  return amount > 0 ? amount : refuse('AMOUNT_INVALID')
}

export interface Movement {
  /** Absent: the money comes from outside, or goes there. */
  from?: AccountRow
  to?: AccountRow
  amount: number
  text: string
  rid?: bigint
  voucher?: string | undefined
  /** Types of the two lines that this makes. */
  types: { from?: string; to?: string }
  state?: string
}

/** Moves money and writes a line for each side; the reference names both. */
export function move(service: Service, { from, to, amount, text, rid, voucher, types, state = 'DON' }: Movement): string {
  const { store } = service
  const reference = newReference()
  notEndless(text)
  if (
    from &&
    store.run('UPDATE accounts SET balance = balance - ?2 WHERE number = ?1 AND balance >= ?2', from.number, amount).changes === 0
  ) {
    refuse('NOT_ENOUGH_AMOUNT')
  }
  if (to) store.run('UPDATE accounts SET balance = balance + ? WHERE number = ?', amount, to.number)
  const [payer, payee] = [from ?? to, to ?? from] as [AccountRow, AccountRow]
  for (const [side, signed, type] of [
    [from, -amount, types.from],
    [to, amount, types.to],
  ] as const) {
    if (!side || !type) continue
    store.run(
      `INSERT INTO transactions (account, rid, date, type, state, amount, balance, text, reference, payer, payee, voucher)
       VALUES (?1, ?2, ?3, ?4, ?5, ?6, (SELECT balance FROM accounts WHERE number = ?1), ?7, ?8, ?9, ?10, ?11)`,
      ...[side.number, rid, service.now(), type, state, signed, text, reference, payer.user, payee.user, voucher],
    )
  }
  for (const user of new Set([payer.user, payee.user])) tellWallet(service, user)
  return reference
}

/** A group's account is in the hands of whoever leads the group now. */
export const isOwn = ({ service, me }: Context, row: AccountRow): boolean =>
  row.grp === null ? row.user === me : memberOf(service, row.grp, me)?.is_admin === 1

export const ownAccount = (context: Context, number: string): AccountRow => {
  const row = findAccount(context.service, number)
  return row && isOwn(context, row) ? row : refuse('WALLET_NOT_FOUND')
}

export const nameOf = ({ service }: Context, id: number): string => {
  const user = findUser(service, id)
  return user ? displayName(user) : ''
}

/** Whose an account is, as people call it: a group's isn't that of whoever once opened it. */
export const holderOf = (context: Context, { grp, user }: AccountRow): string =>
  grp === null ? nameOf(context, user) : (findGroup(context.service, grp)?.title ?? '')

const LONGEST_PAGE = 200
/** Limit and offset of a page, within reason. */
export const pageOf = (offset: bigint, limit: bigint): [number, number] => [
  Math.min(Math.max(Number(limit), 0), LONGEST_PAGE),
  Math.min(Math.max(Number(offset), 0), Number.MAX_SAFE_INTEGER),
]
