import { Api, type JsGroup } from '../../../api'
import { getWhitebrandValues } from '../../../app/brand'

/** Who may reach a group: those who are invited, the members of the network around it, or everybody by its public name. */
export type Access = 'private' | 'internal' | 'public'

export const accessOf = ({ shortName, accessInParent }: Pick<JsGroup, 'shortName' | 'accessInParent'>): Access =>
  shortName ? 'public' : accessInParent ? 'internal' : 'private'

/** A public name while it is typed. */
export const isShortName = (text: string): boolean => /^([A-Za-z][A-Za-z0-9]*)?$/.test(text)

/** What stands before a public name in its link. */
export const linkStart = (endpoint = getWhitebrandValues().joinEndpoint): string => `${endpoint.replace(/\/+$/, '')}/`

/** Changes what differs. The public name comes first where one is wanted, since it is what can be refused. */
export async function changeAccess(gid: number, before: Pick<JsGroup, 'shortName' | 'accessInParent'>, access: Access, shortName: string) {
  const name = access === 'public' ? shortName : null
  const isInternal = access === 'internal'
  if (name !== before.shortName) await Api.editGroupShortName(gid, name)
  if (isInternal !== before.accessInParent) await Api.editGroupAccessInParent(gid, isInternal)
}
