import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  contacts: () => import('./ContactsModal'),
  addContact: () => import('./AddContactModal'),
})
