import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  rootChat: () => import('./DialogRootChatModal'),
})
