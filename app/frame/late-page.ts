import { isDesktop, isOpenable, openLink } from '../host'
import { ask } from '../modals'

/**
 * Opens a page whose address had to be asked for. Browsers open one only right after a press: where the answer took longer, another press is
 * asked for. False where nobody wants the page any more, or it may not be opened.
 */
export async function openLatePage(address: string): Promise<boolean> {
  const isLate = !isDesktop() && navigator.userActivation?.isActive === false
  if (isLate && isOpenable(address)) {
    const { host } = new URL(address)
    if (!(await ask({ id: 'common.openPage', values: { host } }, { answerId: 'join.open' }))) return false
  }
  return openLink(address)
}
