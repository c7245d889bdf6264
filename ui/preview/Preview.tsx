import { useState } from 'react'
import { Avatar } from '../kit/components/Avatar'
import { Button } from '../kit/components/Button'
import { EmptyScreen } from '../kit/components/EmptyScreen'
import { IconButton } from '../kit/components/IconButton'
import { ModalFrame } from '../kit/components/ModalFrame'
import { showSnackBar } from '../kit/components/SnackBar'
import { Typography } from '../kit/components/Typography'
import * as icons from '../kit/icons'
import { TaskStatusIcons } from '../kit/icons/status'
import { KitProvider } from '../kit/KitProvider'

const search = new URLSearchParams(location.search)
const language = search.get('language') ?? 'fa'
const isNight = search.has('night')

export function Preview() {
  const [isOpen, setOpen] = useState(false)
  return (
    <KitProvider language={language} messages={{ title: 'ساخت گروه تازه', save: 'ذخیره' }} isNight={isNight}>
      <div className="main h-full overflow-y-auto p-6">
        <Typography variant="h5">گفت‌وگوهای شما Conversations</Typography>
        <Typography variant="body2" color="textSecondary" paragraph>
          متن ثانویه با اندازهٔ کوچک‌تر
        </Typography>
        {(['contained', 'tonal', 'elevated', 'outlined', 'text'] as const).map((variant) => (
          <div key={variant} className="my-3 flex flex-wrap items-center gap-3">
            {['primary', 'error', 'secondary', 'success', 'warning', 'info', '#000000', '#fff3b0'].map((color) => (
              <Button key={color} variant={variant} color={color}>
                ذخیره {color}
              </Button>
            ))}
            <Button variant={variant} isBusy>
              ذخیره
            </Button>
            <Button variant={variant} disabled size="large">
              Large
            </Button>
          </div>
        ))}
        <div className="my-3 flex flex-wrap gap-2">
          {Object.entries(icons).map(([name, Drawing]) => (
            <IconButton key={name} aria-label={name} size="small">
              <Drawing />
            </IconButton>
          ))}
          {Object.entries(TaskStatusIcons).map(([name, Drawing]) => (
            <Drawing key={name} />
          ))}
        </div>
        <div className="my-3 flex flex-wrap items-center gap-2">
          {['lblue', 'blue', 'purple', 'red', 'orange', 'yellow', 'green', 'empty'].map((color) => (
            <Avatar key={color} name="علی" placeholder={color} />
          ))}
          <Avatar name="🙂" placeholder="blue" size="xl" />
        </div>
        <Button variant="contained" onPress={() => setOpen(true)}>
          Open
        </Button>
        <Button onPress={() => showSnackBar({ text: 'پیام پاک شد', action: { text: 'برگرداندن', run() {} } })}>Snack</Button>
        <EmptyScreen
          title="هنوز پیامی نیست"
          text="برای شروع، یکی از مخاطبان خود را انتخاب کنید."
          picture={<icons.ChatIcon fontSize="48px" />}
        />
        <ModalFrame
          isOpen={isOpen}
          onClose={() => setOpen(false)}
          titleFormattedMessageId="title"
          submitTextId="save"
          onSubmit={() => setOpen(false)}
          width="xs"
        >
          <Typography>محتوا</Typography>
        </ModalFrame>
      </div>
    </KitProvider>
  )
}
