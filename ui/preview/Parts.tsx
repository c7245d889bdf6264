/*
 * Shows the general building blocks of the kit in sections: text, avatars, menus, badges, labels,
 * search, empty screens, slides, loading rows and a split panel. Nearly everything is drawn from
 * fixed samples. The page itself keeps just the search text and the place where the command menu
 * is open; the menu commands and the labels are made once, outside the component, and so stay the
 * same objects across redraws.
 */
import { useState } from 'react'
import { Avatar } from '../kit/components/Avatar'
import { Button } from '../kit/components/Button'
import { ChipLabel } from '../kit/components/ChipLabel'
import { CommandMenu, type MenuAnchor, MenuButton, type MenuCommand } from '../kit/components/CommandMenu'
import { CountBadge } from '../kit/components/CountBadge'
import { DynamicLabels } from '../kit/components/DynamicLabels'
import { EmptyScreen } from '../kit/components/EmptyScreen'
import { FloatingButton } from '../kit/components/FloatingButton'
import { Panel } from '../kit/components/Panel'
import { SearchBar } from '../kit/components/SearchBar'
import { SkeletonRows } from '../kit/components/Skeleton'
import { Slider } from '../kit/components/Slider'
import { SplitPanel } from '../kit/components/SplitPanel'
import { Typography } from '../kit/components/Typography'
import { AddIcon, ChatIcon } from '../kit/icons'
import { EmojiText } from '../kit/text/EmojiText'
import { Section } from './Preview'

/**
 * One list for two menus: CommandMenu takes the array itself, MenuButton a function that returns
 * it. The entries differ in their options, with a text id or a plain text, a switched-on state, a
 * badge, and a dangerous command that starts a new group. Their run does nothing, so choosing one
 * has no effect beyond the menu.
 */
const commands: MenuCommand[] = [
  { textId: 'button.save', icon: 'Save', run() {} },
  { text: 'بی‌صدا', icon: 'NotificationsOff', isOn: true, run() {} },
  { text: 'پیام‌های سنجاق‌شده', icon: 'Pin', badge: 3, run() {} },
  { text: 'حذف گفت‌وگو', icon: 'Delete', isDanger: true, startsGroup: true, run() {} },
]

/**
 * Texts and colours are paired by position, so both lists need the same length; a seventh text
 * alone would get an undefined colour. Index 2 becomes id '2' with sortKey '2' and '#43a047'. The
 * id stays outside of data, while the renderer below takes text and color from inside it.
 */
const tags = ['فوری', 'طراحی', 'سمت کارساز', 'برای بررسی', 'مستندات', 'نسخهٔ بعدی'].map((text, index) => ({
  id: String(index),
  data: { sortKey: String(index), text, color: ['#e53935', '#1e88e5', '#43a047', '#fdd835', '#8e24aa', '#546e7a'][index] },
}))

/**
 * The avatars also pair two lists by index: place 1 joins the colour 'blue' with the name 'Ali'. A
 * colour added without a name would pass undefined as the name. Colours serve as keys there and
 * among the slides, so they must not repeat within their list.
 */
export default function Parts() {
  // Held here because the search bar is controlled: without writing the change back, typing would
  // not show. Nothing on the page is filtered by it.
  const [search, setSearch] = useState('')
  // Says where the menu hangs, with null while there is no place for it. The first button stores
  // the pressed element, the second a fixed point, x 200 and y 300, and both feed the same
  // CommandMenu. Its onClose puts null back; without that the old anchor would stay set.
  // MenuButton takes no part in this state.
  const [anchor, setAnchor] = useState<MenuAnchor | null>(null)
  return (
    <div className="grid gap-x-10 laptop:grid-cols-2">
      <Section title="Text">
        <Typography variant="h4">گفت‌وگوهای شما</Typography>
        <Typography variant="h6">Weekly report, draft 3</Typography>
        <Typography variant="body1">پروژهٔ تازه از شنبه شروع می‌شود؛ همه خبر دارند؟</Typography>
        <Typography variant="body2" color="textSecondary">
          <EmojiText text="دیروز، ۱۲:۳۰ · ۳ نفر آنلاین 🎉👩🏽‍💻❤️ 🇮🇷" />
        </Typography>
        <Typography variant="caption" color="error">
          ارسال نشد
        </Typography>
      </Section>
      <Section title="People">
        <div className="flex flex-wrap items-center gap-3">
          {['lblue', 'blue', 'purple', 'red', 'orange', 'yellow', 'green', 'empty'].map((color, index) => (
            <Avatar key={color} name={['سارا', 'Ali', 'مینا', 'Deniz', 'حسن', 'نگار', 'Omid', ''][index]} placeholder={color} />
          ))}
          <Avatar name="سارا" placeholder="purple" size="xl" />
          <Avatar name="سارا" placeholder="green" size="xs" />
        </div>
      </Section>
      <Section title="Menu, badges, labels">
        <div className="flex flex-wrap items-center gap-3">
          <Button variant="tonal" data-testid="open-menu" onPress={(event) => setAnchor(event.target)}>
            Menu
          </Button>
          <Button data-testid="open-menu-point" onPress={() => setAnchor({ x: 200, y: 300 })}>
            At a point
          </Button>
          <MenuButton commands={() => commands} data-testid="more" />
          <CountBadge count={7} />
          <CountBadge count={1200} />
          <CountBadge count={24} isMuted />
          <FloatingButton aria-label="New">
            <AddIcon />
          </FloatingButton>
        </div>
        <CommandMenu commands={commands} anchor={anchor} onClose={() => setAnchor(null)} />
        <div className="mt-4 max-w-72">
          <DynamicLabels
            items={tags}
            renderItems={({ text, color }) => <ChipLabel text={text} backgroundColor={color} />}
            renderReminder={({ reminder }) => <ChipLabel text={`+${reminder}`} />}
          />
        </div>
      </Section>
      <Section title="Search">
        <SearchBar value={search} onChange={setSearch} />
        <Panel title="جزئیات" isOpen className="mt-4">
          <Typography variant="body2">متنی که می‌توان آن را بست.</Typography>
        </Panel>
      </Section>
      <Section title="Empty">
        <EmptyScreen
          picture={<ChatIcon fontSize="44px" />}
          title="هنوز پیامی نیست"
          text="برای شروع، یکی از مخاطبان خود را انتخاب کنید."
          action={<Button variant="tonal">انتخاب مخاطب</Button>}
        />
        <EmptyScreen title="در حال همگام‌سازی" progress={42} />
      </Section>
      <Section title="Slides">
        <Slider perView={2} aria-label="Slides">
          {['#4f8ef5', '#43a047', '#fb8c00', '#8e24aa', '#00897b'].map((color) => (
            <div key={color} className="h-28 rounded-xl" style={{ backgroundColor: color }} />
          ))}
        </Slider>
      </Section>
      <Section title="Loading, split">
        <SkeletonRows count={2} />
        <SplitPanel position={220} min={120} max={300} className="mt-4 h-28 rounded-lg border border-dividerBorder" aria-label="Width">
          <div className="p-3 text-sm">A</div>
          <div className="p-3 text-sm">B</div>
        </SplitPanel>
      </Section>
    </div>
  )
}
