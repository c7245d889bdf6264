/*
 * Offers the layouts for a new row under three tabs and creates the row on a single press, with no
 * submit step. `layouts` turns the slider and banner tables into lists of `Choice`, each with a
 * small drawing by `Layout`; the list tab has one fixed choice. All of them go through `add`,
 * which closes the window and calls `addRow`.
 */
import { type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import { groupPeer } from '../../../app/peers/peer'
import { capital } from '../../../app/texts'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Tabs } from '../../../ui/kit/components/Tabs'
import { MembersIcon } from '../../../ui/kit/icons'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { BANNERS, ratioOf, ShowcaseRowType, SLIDERS, splitGridType } from '../rules'
import { addRow } from '../showcase'

/**
 * Serves both as the id of a tab and as the end of its message id, so a new tab needs a text of
 * the same name.
 */
type Tab = 'slider' | 'banner' | 'list'

/** A new row for a page: one press on its layout makes it. */
export default function ShowcaseAddSectionModal({ gid, pageId, isOpen, onClose }: DialogProps<'showcaseAddSection'>) {
  const intl = useIntl()
  const [tab, setTab] = useState<Tab>('slider')
  const text = (id: string) => intl.formatMessage({ id: `modals.showcaseAddSection.${id}` })
  // Returns a handler and does nothing until it is called; calling `add(...)` while rendering
  // therefore creates no row. The window closes first and does not wait for the row. A list passes
  // '' as its layout, since it has no cells.
  const add = (type: string, gridType: string) => () => {
    onClose()
    addRow(groupPeer(gid), pageId, type, gridType)
  }
  // Each choice is a pair of the layout string, which is stored with the row and drawn as the
  // picture, and a text id under `name`. The layout string is also the React key, so it must not
  // occur twice in one table.
  const layouts = (type: string, name: 'slider' | 'banner', choices: typeof BANNERS) => (
    <ul className="flex flex-col py-1">
      {choices.map(([gridType, id]) => (
        <Choice
          key={gridType}
          picture={<Layout gridType={gridType} />}
          text={text(`${name}.${id}`)}
          onPress={add(type, gridType)}
          testId={`showcase${name === 'slider' ? 'Slider' : 'Banner'}-${gridType}`}
        />
      ))}
    </ul>
  )
  const label = (id: Tab) => capital(text(`tabs.${id}`))
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      height="min(640px, 90vh)"
      isBare
      titleFormattedMessageId="modals.showcaseAddSection.modalTitle"
      testId="showcase-add-section"
    >
      <Tabs
        isFullWidth
        value={tab}
        onChange={setTab}
        className="flex-1"
        panelClassName="overflow-y-auto"
        items={[
          { id: 'slider', label: label('slider'), content: layouts(ShowcaseRowType.SLIDER, 'slider', SLIDERS) },
          {
            id: 'banner',
            label: label('banner'),
            content: layouts(ShowcaseRowType.BANNER, 'banner', BANNERS),
            testId: 'showcaseAddItemModal-banner',
          },
          {
            id: 'list',
            label: label('list'),
            testId: 'showcaseAddItemModal-list',
            content: (
              <ul className="py-1">
                <Choice
                  picture={<MembersIcon color="primary" className="w-8" />}
                  text={text('list.newList')}
                  onPress={add(ShowcaseRowType.LIST, '')}
                  testId="showcaseList-new"
                />
              </ul>
            ),
          },
        ]}
      />
    </ModalFrame>
  )
}

/**
 * One line of a tab: picture, then text. The picture's frame has a fixed size, so the texts line
 * up whatever the proportions of the drawing.
 */
const Choice = ({ picture, text, onPress, testId }: { picture: ReactNode; text: string; onPress: () => void; testId: string }) => (
  <li>
    <button
      type="button"
      onClick={onPress}
      data-testid={testId}
      className="flex w-full cursor-pointer items-center gap-4 px-6 py-2.5 text-start text-sm text-typo-primary outline-offset-[-2px] hover:bg-background-backgroundLight"
    >
      <span className="flex h-12 w-20 shrink-0 items-center justify-center">{picture}</span>
      {capital(text)}
    </button>
  </li>
)

/**
 * The largest drawing in pixels. With the usual root size of 16 pixels the frame in `Choice` is 80
 * by 48, so 78 by 40 fits inside.
 */
const HEIGHT = 40
const WIDTH = 78
/**
 * Used both for the flex gap and in the sum below; the two must agree, or the cells would miss the
 * intended width.
 */
const GAP = 3

/** The cells of a layout in their proportions, as large as the place allows. */
function Layout({ gridType }: { gridType: string }) {
  // Width divided by height for each cell, in the order of the layout string.
  const ratios = splitGridType(gridType).map(ratioOf)
  // All cells share one height. Their widths are height times ratio, so the gaps are taken off
  // first and the rest is divided by the sum of the ratios. Two square cells give (78 - 3) / 2 =
  // 37.5, below 40, and fill the width exactly; a single square would give 78 and is held at 40.
  const height = Math.min(HEIGHT, (WIDTH - GAP * (ratios.length - 1)) / ratios.reduce((sum, ratio) => sum + ratio, 0))
  return (
    <span dir="ltr" className="flex" style={{ gap: GAP }}>
      {ratios.map((ratio, index) => (
        <span key={index} className="rounded-[3px] bg-primary/70" style={{ height, width: height * ratio }} />
      ))}
    </span>
  )
}
