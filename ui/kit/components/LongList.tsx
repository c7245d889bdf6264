import { type ReactNode, useState } from 'react'
import { FormattedMessage } from 'react-intl'

/** What each press adds. */
const MORE = 500

/** A list of others, however long. Only the beginning of an endless one is drawn until the reader asks for more. */
export function LongList<Item>({
  items,
  first = 100,
  more = MORE,
  children,
}: {
  items: readonly Item[]
  first?: number
  more?: number
  children: (items: readonly Item[]) => ReactNode
}) {
  const [shown, setShown] = useState(first)
  return (
    <>
      {children(items.length > shown ? items.slice(0, shown) : items)}
      {items.length > shown && <ShowMore onPress={() => setShown(shown + more)} />}
    </>
  )
}

export const ShowMore = ({ onPress }: { onPress: () => void }) => (
  <button
    type="button"
    data-testid="show-more"
    onClick={(event) => {
      event.stopPropagation()
      onPress()
    }}
    className="block py-1 text-(--link) hover:underline"
  >
    <FormattedMessage id="text.showMore" />
  </button>
)
