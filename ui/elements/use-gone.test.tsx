// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { ARCHIVE, completeDialogLoad, failDialogLoad, IN_USE, loadIdOf } from '../../app/history/load-status'
import { groupPeer } from '../../app/peers/peer'
import { DialogContext } from '../kit/components/fields/draft'
import { useGone } from './use-gone'

test('the dialog of an item that is missing waits while its group could not be loaded, and closes once all is here', () => {
  // Reports the connection as online within the binding itself, so no step of the test has to wait
  // for it.
  const bindConnectState = (tell: (state: string) => void) => {
    tell('online')
    return { unbind() {} }
  }
  applyOperations({ loadMoreHistory: () => {}, bindConnectState } as unknown as Partial<Operations>)
  const peer = groupPeer(1)
  // Ends the load under the id that loadIdOf gives for this part. act lets React render again and
  // run the layout effect before the next expectation looks.
  const end = (finish: typeof completeDialogLoad, part: typeof IN_USE) => act(() => finish(peer, loadIdOf(peer, part).id))
  const onClose = vi.fn()
  renderHook(() => useGone(true, { isOpen: true, onClose }), {
    wrapper: ({ children }) => <DialogContext value={{ written: new Map(), home: peer.key, reopen() {} }}>{children}</DialogContext>,
  })
  end(failDialogLoad, IN_USE)
  // isMissing is true from the first render, so only the 'loading' answer of useUpToDate keeps the
  // dialog open here, also after a failed load.
  expect(onClose).not.toHaveBeenCalled()
  end(completeDialogLoad, IN_USE)
  end(completeDialogLoad, ARCHIVE)
  expect(onClose).toHaveBeenCalled()
})
