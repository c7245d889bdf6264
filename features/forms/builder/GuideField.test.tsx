// @vitest-environment jsdom
import { fireEvent } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { applyOperations } from '../../../api'
import { groupPeer } from '../../../app/peers/peer'
import { FormPlaceContext } from '../../../ui/elements/form/place'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { show } from '../../../ui/kit/testing'
import { GuideField } from './GuideField'

// Submits the same form three times, before, during and after the new picture is read. Only the
// first may reach `save`.
test("a field isn't saved with its old picture while the new one is on its way", async () => {
  const upload = vi.fn(() => 0 as const)
  applyOperations({ createRandomId: () => '7', uploadFile: upload })
  // A large one takes its time to be read.
  vi.stubGlobal('createImageBitmap', () => new Promise((resolve) => setTimeout(resolve, 100, { close() {} })))
  const save = vi.fn()
  show(
    <FormPlaceContext value={{ peer: groupPeer(3) }}>
      <ModalFrame onClose={() => {}} onSubmit={save} title="A field">
        <GuideField value="" onChange={() => {}} isVideo={false} />
      </ModalFrame>
    </FormPlaceContext>,
  )
  const form = document.querySelector('form')!
  // Nothing is chosen yet, so the field refuses nothing. This call sets the count of 1 that the
  // later checks compare with.
  fireEvent.submit(form)
  expect(save).toHaveBeenCalledTimes(1)
  const picture = new File(['plan'], 'plan.png', { type: 'image/png' })
  URL.createObjectURL = () => 'blob:plan'
  URL.revokeObjectURL = () => {}
  fireEvent.change(document.querySelector('input')!, { target: { files: [picture] } })
  fireEvent.submit(form)
  await vi.waitFor(() => expect(upload).toHaveBeenCalled())
  // What was put off until then is refused by now.
  await new Promise((resolve) => setTimeout(resolve, 100))
  // The upload has been asked for, but the mock reports no finished file. `file` is still set, so
  // this submit is refused too.
  fireEvent.submit(form)
  expect(save).toHaveBeenCalledTimes(1)
})
