import { EmojiText } from '../../kit/text/EmojiText'
import { LongText } from '../../kit/text/LongText'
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
      {description && (
        <p className="whitespace-pre-line text-sm text-typo-secondary leading-6 [overflow-wrap:anywhere]">
          <bdi>
            <LongText text={description}>{(part) => <EmojiText text={part} />}</LongText>
          </bdi>
        </p>
      )}
    </div>
  </header>
)
