/*
 * Shows the emoji parts of the kit working on two pieces of state. Both pickers add what is chosen
 * to the text drawn at the top, while the reactions bar and the reaction picker toggle entries in
 * one shared list, so a change made in either shows in both.
 */
import { useState } from 'react'
import { EmojiPickerButton } from '../kit/emoji/picker/EmojiPickerButton'
import { EmojiStickerPanel } from '../kit/emoji/picker/EmojiStickerPanel'
import { ReactionEmojiPicker, ReactionsBar } from '../kit/emoji/reactions/Reactions'
import { allowedReactions } from '../kit/emoji/reactions/reactions'
import { EmojiTypography } from '../kit/text/EmojiText'
import { Section } from './Preview'

export default function Emoji() {
  const [isOpen, setOpen] = useState(false)
  const [text, setText] = useState('سلام 👋🏽')
  // Toggling builds a new array, because React skips the redraw when it gets the same one back.
  // From ['❤️'], pressing 👍 gives ['❤️', '👍'], and pressing ❤️ then leaves ['👍'].
  const [own, setOwn] = useState<readonly string[]>(['❤️'])
  const toggle = (emoji: string) => setOwn(own.includes(emoji) ? own.filter((one) => one !== emoji) : [...own, emoji])
  // Appends to the latest text, so picks made before a redraw add up.
  const choose = (emoji: string) => setText((before) => before + emoji)
  return (
    <div className="flex flex-wrap gap-x-10">
      <Section title="Text">
        <EmojiTypography text={text} emojiSize="1.5rem" data-testid="chosen" />
      </Section>
      <Section title="Reactions">
        <ReactionsBar reactions={allowedReactions()} own={own} onToggle={toggle} onOpenPicker={() => {}} className="mb-4" />
        <ReactionEmojiPicker reactions={allowedReactions()} own={own} onToggle={toggle} />
      </Section>
      <Section title="Picker">
        <EmojiStickerPanel
          onSelect={choose}
          onSticker={() => {}}
          className="h-110 w-85 overflow-hidden rounded-2xl border border-dividerBorder bg-background-backgroundPaper"
        />
        <EmojiPickerButton open={isOpen} setOpen={setOpen} onSelect={choose} onSticker={() => {}} />
      </Section>
    </div>
  )
}
