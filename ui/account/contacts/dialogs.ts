/*
 * Pairs the names of the contact dialogs with loaders that import their modules on demand.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  contacts: () => import('./ContactsModal'),
  contactEdit: () => import('./ContactEditModal'),
  addContact: () => import('./AddContactModal'),
})
