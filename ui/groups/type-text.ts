import { useIntl } from 'react-intl'
import type { GroupTypeName } from '../../api'
import { capital, groupKind } from '../../app/texts'

/** A text about a kind of group, such as "Edit {type}", with the kind's name in the language of the page. */
export function useTypeText(): (id: string, type: GroupTypeName) => string {
  const intl = useIntl()
  return (id, type) => capital(intl.formatMessage({ id }, groupKind(type)))
}
