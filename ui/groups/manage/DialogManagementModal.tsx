/*
 * Leads from a main page of rows to the pages on which a group's settings are changed, all within
 * one modal. The current page decides the title, the back button and the body; the bodies call
 * back when they are done, which returns to the main page. The rights of the viewer and the state
 * of the group decide which rows the main page has. Opening a financial account is the exception:
 * it has no page but runs from its row and reports in an info modal.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { openModal } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { useKept } from '../../kit/components/fields/draft'
import { ModalFrame, ModalPages } from '../../kit/components/ModalFrame'
import { ChevronRightIcon } from '../../kit/icons'
import { Icon, type IconName } from '../../kit/icons/Icon'
import type { DialogProps } from '../../main/modals/dialog'
import { accessOf } from '../create/access'
import { CommandRows } from '../info/rows'
import { useRight } from '../right'
import { openAccount, useHasWallet } from './account'
import { DialogManagementModalFinancialAccountBody } from './DialogManagementModalFinancialAccountBody'
import { DialogManagementModalGroupTypeBody } from './DialogManagementModalGroupTypeBody'
import { DialogManagementModalPermissionsBody } from './DialogManagementModalPermissionsBody'
import { DialogManagementModalProjectConfidentialityBody } from './DialogManagementModalProjectConfidentialityBody'
import { TransferPage } from './TransferPage'

const TEXTS = 'modals.dialogInfo.dialogManagement.'

/**
 * The keys are the pages and give the Page type its members, so a new page starts here. A title
 * serves twice: as the heading of the modal and as the label of the row leading to the page.
 */
const TITLES = {
  main: `${TEXTS}modalTitle`,
  access: `${TEXTS}group.typeLabel`,
  permissions: `${TEXTS}permissions`,
  account: `${TEXTS}financialAccountManagement.title`,
  transfer: `${TEXTS}transferOwnership`,
  confidentiality: `${TEXTS}projectConfidentiality.title`,
} as const

type Page = keyof typeof TITLES

/** What a group's administrators settle: who may reach it, who may do what, and whose it is. */
export default function DialogManagementModal({ isOpen, onClose, gid, page: first }: DialogProps<'dialogManagement'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const group = useGroup(gid)
  // Membership alone isn't enough here: both it and canEditAdmins must hold, and a missing group
  // fails the test too.
  useRight(Boolean(group?.isMember && group.canEditAdmins), onClose)
  // Here first is the page the opener asked for. It is read again below, where it decides whether
  // a finished transfer closes the modal or goes back to the main page.
  const [page, setPage] = useKept<Page>('page', 'main', first)
  const back = () => setPage('main')
  const hasWallet = useHasWallet()
  const [isOpening, setOpening] = useState(false)
  // Stands after the hooks, since React needs the same hooks in the same order whether the group
  // is there or not.
  if (!group) return null

  // Opens the account for the row on the main page. It catches its own failures, so the row can
  // start it without waiting for it.
  const open = async () => {
    // Disables the row until the outcome is known, so that a second press can't ask for another
    // account meanwhile.
    setOpening(true)
    try {
      await openAccount(group)
      // Reached only once openAccount has finished without throwing. The row itself goes when the
      // group has an accountNumber, which is then what the row for the account page needs.
      openModal('info', { textId: 'modals.info.successfulAccountCreation' })
    } catch (error) {
      console.error('The account was not opened', error)
      openModal('info', { textId: 'commonErrors.UNKNOWN' })
      // After a success the way here goes as soon as the group has its account; a second press before that would be told of a failure.
      setOpening(false)
    }
  }

  // Builds a row that leads to a page, with the present setting at its end if there is one. The
  // value is a text id and not the text: for a public group the access row gets the id ending in
  // group.types.public, which is translated here.
  const row = (to: Page, icon: IconName, value?: string) => (
    <button
      type="button"
      onClick={() => setPage(to)}
      data-testid={`management-${to}`}
      className="flex min-h-12 w-full items-center gap-4 rounded-lg px-3 text-start text-sm text-typo-primary transition-colors hover:bg-background-backgroundLight"
    >
      <Icon name={icon} color="secondary" className="w-5.5" />
      <span className="min-w-0 flex-1 truncate">{text(TITLES[to])}</span>
      {value && <span className="text-primary text-sm">{text(value)}</span>}
      <ChevronRightIcon color="disabled" className="w-5" />
    </button>
  )
  // The main page has depth 0 and the others depth 1, so every page is one step from the main one
  // and a single back handler does for them. On the main page there is none, as nothing lies
  // behind it.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      isBare
      titleFormattedMessageId={TITLES[page]}
      backHandler={page === 'main' ? undefined : back}
      testId="dialog-management-modal"
    >
      <ModalPages page={page} depth={page === 'main' ? 0 : 1}>
        {page === 'main' && (
          <div className="px-3 pt-3 pb-5">
            {group.canEditAdmins && row('access', 'Lock', `${TEXTS}group.types.${accessOf(group)}`)}
            {row('permissions', 'Admin')}
            {/* A new owner gets the group's account too, also without a wallet of his own. */}
            {group.canDelete && group.accountNumber && row('account', 'Wallet')}
            {hasWallet && group.canDelete && !group.accountNumber && (
              <CommandRows
                commands={[
                  {
                    textId: 'modals.createGroup.createFinanceAccount.title',
                    icon: 'WalletAdd',
                    isDisabled: isOpening,
                    testId: 'management-open-account',
                    // A press while an account is being opened is held off by isDisabled and not
                    // by open itself.
                    run: () => void open(),
                  },
                ]}
              />
            )}
            {group.canDelete && row('transfer', 'Transaction')}
            {group.canEditAdmins &&
              group.type === 'project' &&
              row('confidentiality', 'EyeOff', `${TEXTS}projectConfidentiality.${group.isNotificationTextHidden ? 'enabled' : 'disabled'}`)}
          </div>
        )}
        {page === 'access' && <DialogManagementModalGroupTypeBody group={group} onDone={back} />}
        {page === 'permissions' && <DialogManagementModalPermissionsBody gid={gid} onDone={back} />}
        {page === 'account' && <DialogManagementModalFinancialAccountBody gid={gid} onDone={back} />}
        {/* Who was led here alone goes back to where he came from. */}
        {page === 'transfer' && (
          <TransferPage
            group={group}
            hasAccount={hasWallet && Boolean(group.accountNumber)}
            onDone={first === 'transfer' ? onClose : back}
          />
        )}
        {page === 'confidentiality' && <DialogManagementModalProjectConfidentialityBody group={group} />}
      </ModalPages>
    </ModalFrame>
  )
}
