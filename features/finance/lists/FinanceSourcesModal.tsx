/*
 * Shows the sources of a group through the common list, each with its title and whether it is a
 * bank account or cash. Adding and editing open the source editor.
 */
import { useIntl } from 'react-intl'
import { asRead } from '../../../api/direction'
import { openModal } from '../../../app/modals'
import { capital } from '../../../app/texts'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useBook } from '../book'
import { EntryList } from './EntryList'

/**
 * A transaction has at most one source, so comparing the ids is enough to count what belongs to
 * it. One without a source belongs to none.
 */
export default function FinanceSourcesModal({ peer, ...frame }: DialogProps<'financeSources'>) {
  const intl = useIntl()
  return (
    <EntryList
      {...frame}
      peer={peer}
      titleId="modals.dialogInfo.group.finance.sources"
      questionId="modals.confirm.deleteFinanceSource"
      effect="transactionsOfSource"
      belongs={({ source }, rid) => source?.rid === rid}
      icon="Wallet"
      entries={useBook(peer)?.sources}
      edit={(rid) => openModal('financeSourceAddOrUpdate', { peer, ...(rid && { rid }) })}
      testId="finance-sources"
    >
      {({ title, type }) => (
        <>
          <bdi className="block truncate leading-5">{asRead(title)}</bdi>
          <span className="inline-block text-typo-secondary text-xs leading-4">
            {capital(intl.formatMessage({ id: `modals.financeSourceAddOrUpdate.sourceTypes.${type}` }))}
          </span>
        </>
      )}
    </EntryList>
  )
}
