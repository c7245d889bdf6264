/*
 * A page of buttons that open sample dialogs, a drawer and snack bars, filled with made-up people.
 * One `open` string names what is shown, so at most one of the dialogs and the drawer is open at a
 * time. Each button's id must equal the string that its dialog compares with, or pressing it shows
 * nothing.
 */
import { useState } from 'react'
import { Button } from '../kit/components/Button'
import { Drawer } from '../kit/components/Drawer'
import { PeoplePicker, type PickablePeer } from '../kit/components/fields/PeoplePicker'
import { TextField } from '../kit/components/fields/TextField'
import { ModalFrame } from '../kit/components/ModalFrame'
import { showSnackBar } from '../kit/components/SnackBar'
import { Typography } from '../kit/components/Typography'

const NAMES = ['سارا محمدی', 'Ali Rezaei', 'مینا کاظمی 🌿', 'Deniz Kaya', 'حسن نوری', 'نگار شریفی', 'Omid', 'لیلا قاسمی']
const COLORS = ['lblue', 'blue', 'purple', 'red', 'orange', 'yellow', 'green']
/**
 * Eight names and seven colors repeat at different steps, so u0 and u8 share a title but not a
 * color; only `key` is unique. Every third person, from u0 on, has no description.
 */
const people: PickablePeer[] = Array.from({ length: 240 }, (_, index) => ({
  key: `u${index}`,
  title: NAMES[index % NAMES.length]!,
  description: index % 3 ? 'آخرین بازدید به‌تازگی' : null,
  placeholder: COLORS[index % COLORS.length]!,
}))

export default function Dialogs() {
  // An address with `?open=people` shows that dialog from the first render. The query is read only
  // for the initial state: closing leaves the address as it is, and an unknown value opens
  // nothing.
  const [open, setOpen] = useState<string | null>(new URLSearchParams(location.search).get('open'))
  const [name, setName] = useState('')
  const [chosen, setChosen] = useState<readonly PickablePeer[]>(people.slice(0, 2))
  // Submitting calls this too, so nothing is saved anywhere. `name` and `chosen` belong to the
  // page and survive closing.
  const close = () => setOpen(null)
  return (
    <div className="flex flex-wrap gap-3">
      {['form', 'people', 'long', 'drawer'].map((id) => (
        <Button key={id} variant="tonal" data-testid={`open-${id}`} onPress={() => setOpen(id)}>
          {id}
        </Button>
      ))}
      <Button onPress={() => showSnackBar({ text: 'گفت‌وگو پاک شد', action: { text: 'برگرداندن', run() {} } })}>snack</Button>
      <Button onPress={() => showSnackBar({ text: 'نسخهٔ تازه آماده است', duration: 0 })}>stays</Button>
      <ModalFrame
        isOpen={open === 'form'}
        onClose={close}
        width="xs"
        title="نام گروه"
        submitTextId="button.save"
        onSubmit={close}
        testId="form-dialog"
      >
        <TextField label="نام" value={name} onChange={setName} autoFocus required testId="group-name" />
      </ModalFrame>
      <ModalFrame
        isOpen={open === 'people'}
        onClose={close}
        width="xs"
        height="40rem"
        fullScreenBelow="sm"
        title="افزودن عضو"
        submitTextId="button.save"
        onSubmit={close}
      >
        <PeoplePicker
          value={chosen}
          onChange={setChosen}
          load={(search, cursor) => {
            // Matches case too: 'ali' doesn't find 'Ali Rezaei'. An empty search keeps all 240.
            const found = people.filter(({ title }) => title.includes(search))
            // The cursor is an offset into the filtered people, not into `people`, so it holds
            // only for the search that produced it.
            const from = Number(cursor ?? 0)
            // Pages have 30 people. 'Omid' matches exactly 30, and as 30 < 30 is false, `next` is
            // null at once and no empty page follows.
            return { peers: found.slice(from, from + 30), next: from + 30 < found.length ? from + 30 : null }
          }}
        />
      </ModalFrame>
      <ModalFrame isOpen={open === 'long'} onClose={close} width="sm" title="حریم خصوصی" backHandler={close}>
        <div className="mb-3 overflow-hidden rounded-lg border border-field p-3" data-testid="framed">
          <Typography variant="body2">آخرین تغییر: دیروز</Typography>
        </div>
        {Array.from({ length: 30 }, (_, index) => (
          <Typography key={index} paragraph variant="body2">
            ما فقط چیزهایی را نگه می‌داریم که برای رساندن پیام‌های شما لازم است.
          </Typography>
        ))}
      </ModalFrame>
      <Drawer isOpen={open === 'drawer'} onClose={close} aria-label="Menu">
        <Typography className="p-6">منو</Typography>
      </Drawer>
    </div>
  )
}
