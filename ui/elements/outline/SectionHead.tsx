import { MessageText } from '../../conversation/text/MessageText'
import { EmojiText } from '../../kit/text/EmojiText'
import type { Entry } from './entries'

/** What a section is called and about, above what stands in it. */
export const SectionHead = ({ section: { title, description } }: { section: Entry }) => (
  <header className="px-3 pt-4 pb-3 tablet:px-5" data-testid="section-head">
    <div className="mx-auto max-w-3xl rounded-2xl border border-dividerBorder bg-background-backgroundPaper px-4 py-3">
      <h2 className="font-medium text-base text-typo-primary leading-7">
        <bdi>
          <EmojiText text={title} />
        </bdi>
      </h2>
      {description && <MessageText text={description} className="w-fit max-w-full text-sm text-typo-secondary leading-6" />}
    </div>
  </header>
)
