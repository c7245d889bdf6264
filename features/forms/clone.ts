import { Api, type JsGroup } from '../../api'
import { openModal } from '../../app/modals'
import { setting } from '../../app/peers/group'

/** A new form with the same fields and rules. */
export function cloneForm(group: JsGroup): void {
  const extArr = ['meta-schema', 'meta-pages', 'meta-settings'].flatMap((key) => {
    const value = setting(group, key)
    return value === undefined ? [] : [Api.createExtString(key, value)]
  })
  openModal('createGroup', { groupType: 'form', extArr })
}
