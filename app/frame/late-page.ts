import { isDesktop, isOpenable, openLink } from '../host'
import { ask } from '../modals'

/**
 * Opens a page whose address had to be asked for. Browsers open one only for a press, some for a moment after it, some only within it: where
 * this one refuses, another press is asked for. False where nobody wants the page any more, or it may not be opened.
 */
export async function openLatePage(address: string): Promise<boolean> {
  if (isDesktop() || !isOpenable(address)) return openLink(address)
  // With "noopener" nobody hears whether it opened. It is cut off before anything has come from the address.
  const page = window.open(address, '_blank')
  if (page) {
    page.opener = null
    return true
  }
  const { host } = new URL(address)
  return (await ask({ id: 'common.openPage', values: { host } }, { answerId: 'join.open' })) && openLink(address)
}
