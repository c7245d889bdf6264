import { useCallback, useState } from 'react'

export interface HostedModalProps<Data = undefined> {
  isOpen: boolean
  closeModal: () => void
  /** What the dialog was opened with; it stays while the dialog closes. */
  extraData: Data | undefined
}

/** A dialog that the calling component draws itself: spread `modalProps` onto it. */
export function useModal<Data = undefined>(): { modalProps: HostedModalProps<Data>; openModal: (extraData?: Data) => void } {
  const [state, setState] = useState<{ isOpen: boolean; extraData?: Data }>({ isOpen: false })
  const openModal = useCallback((extraData?: Data) => setState({ isOpen: true, extraData }), [])
  const closeModal = useCallback(() => setState((before) => ({ ...before, isOpen: false })), [])
  return { modalProps: { isOpen: state.isOpen, closeModal, extraData: state.extraData }, openModal }
}
