/*
 * Edits one item of a row, from loading it to writing it back. Two outer components wait for the
 * group, the showcase and the item, so the editor mounts with real data and can build its draft
 * from it. The chosen action decides which input is shown, whether the dialog can be submitted and
 * which fields are written. Saving uploads new files first, then gathers the changes in one patch
 * and hands over the writes for the item and for the page linked to it.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import type { Json } from '../../../api/exact-json'
import { answerNow } from '../../../app/account/online'
import { upload } from '../../../app/chat/upload'
import { ids } from '../../../app/features/fields'
import { useBrandConfigs } from '../../../app/frame/brand-configs'
import { useGroup } from '../../../app/peers/live'
import type { UiPeer } from '../../../app/peers/peer'
import { capital, formatFileSize } from '../../../app/texts'
import { readVideo } from '../../../ui/composer/attach/video-file'
import { usePictureUrl } from '../../../ui/elements/outline/EntryPicture'
import { useBefore } from '../../../ui/elements/use-before'
import { useGone } from '../../../ui/elements/use-gone'
import { useHandingOver, useSaving } from '../../../ui/elements/use-saving'
import { cx } from '../../../ui/kit/components/cx'
import { CheckboxField } from '../../../ui/kit/components/fields/choices'
import { useDraft, useKept } from '../../../ui/kit/components/fields/draft'
import { FileField, PictureField } from '../../../ui/kit/components/fields/FileField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { Player } from '../MediaModal'
import { cellOf, getShowcaseItemKind, goneRoles, mediaOf, NO_ACTION, ratioOf, ShowcaseItemKind, writeRoleIds } from '../rules'
import { detachPages, pageOf, type RowItem, type Showcase, showcaseItems, showcaseWords, useShowcase } from '../showcase'
import { paramsOf } from '../use-item-action'
import { hasDuplicates, ItemParamsEditor } from './ItemParamsEditor'
import { linkPage, type PageChoice, PageLink } from './PageLink'
import { Roles } from './Roles'
import { Target } from './Target'

type Frame = { isOpen: boolean; onClose: () => void }

/** One place of a row: its picture, what a press on it does, and who sees it. */
export default function ShowcaseEditImageItemModal({ gid, itemId, ...frame }: DialogProps<'showcaseEditImageItem'>) {
  const group = useGroup(gid)
  return group && <Found group={group} itemId={itemId} {...frame} />
}

function Found({ group, itemId, ...frame }: Frame & { group: Showcase['group']; itemId: string }) {
  const showcase = useShowcase(group)
  const item = showcase?.items.find(({ rid }) => rid === itemId)
  // An item counts as gone only when the showcase is there and lacks it; while the showcase is
  // still loading, its absence means nothing.
  useGone(!!showcase && !item, frame, undefined, showcaseWords)
  return showcase && item ? <Editor showcase={showcase} item={item} {...frame} /> : null
}

/** In the order in which they are offered: the texts that name and explain each. */
const STEPS: readonly (readonly [action: ShowcaseItemKind, name: string, hint: string])[] = [
  [ShowcaseItemKind.PEER, 'internalLink', 'internalLinkDesc'],
  [ShowcaseItemKind.URL, 'externalLink', 'externalLInkDesc'],
  [ShowcaseItemKind.PAGE, 'internalShowcaseLink', 'internalShowcaseLinkDesc'],
  [ShowcaseItemKind.TEXT, 'text', 'textDesc'],
  [ShowcaseItemKind.PHONE, 'phoneNumber', 'phoneNumberDesc'],
  [ShowcaseItemKind.VIDEO, 'video', 'videoDesc'],
  [ShowcaseItemKind.AUDIO, 'audio', 'audioDesc'],
  [ShowcaseItemKind.FILE, 'file', 'fileDesc'],
  [ShowcaseItemKind.STREAM, 'liveStream', 'liveStreamDesc'],
]
/**
 * The kinds whose action is a file. The type is written into the stored media and is also compared
 * with the kept file, so it has to match what mediaOf accepts. A plain file has no accept filter,
 * since anything may be chosen.
 */
const MEDIA: Partial<Record<ShowcaseItemKind, { type: string; accept?: string }>> = {
  [ShowcaseItemKind.VIDEO]: { type: 'video', accept: 'video/*' },
  [ShowcaseItemKind.AUDIO]: { type: 'audio', accept: 'audio/*' },
  [ShowcaseItemKind.FILE]: { type: 'file' },
}

/**
 * Uploads a file and returns the value for the item's media field, in the shape that mediaOf reads
 * back: type, file_info and, for a film, thumb.image. A film is read before the upload starts, so
 * one that can't be read fails without having been sent.
 */
async function sendMedia(peer: UiPeer, type: string, file: File): Promise<Json> {
  const film = type === 'video' ? await readVideo(file) : null
  const { fileId, accessHash, fileName, fileSize } = await answerNow(upload(peer, file).done)
  const file_info = { id: String(fileId), access_hash: String(accessHash), name: fileName, size: fileSize }
  if (!film) return { type, file_info }
  // Width and height fall back to 0 when the film does not tell them, and the thumbnail is left
  // out altogether when there is none.
  const { width: w = 0, height: h = 0, duration, thumbnail } = film
  return { type, file_info, w, h, duration, ...(thumbnail && { thumb: { w: thumbnail.w, h: thumbnail.h, image: thumbnail.thumb } }) }
}

/** What says where a press on an item leads. */
const DECIDED = ['uid', 'url', 'text', 'live_stream_url', 'media'] as const

/** Of these only what somebody did counts. */
const ROLES = { role_ids: ids, edit_role_ids: ids }

/**
 * Expects an item that exists. The draft covers the stored fields, while a new picture and a new
 * media file are kept apart from it, because they are files that must be uploaded before the item
 * can refer to them.
 */
function Editor({ showcase, item, isOpen, onClose }: Frame & { showcase: Showcase; item: RowItem }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id: `modals.showcaseEditImageItem.${id}` })
  const goneName = capital(intl.formatMessage({ id: 'form.optionGone' }))
  // Others know only their own roles.
  const gone = showcase.isAdmin ? goneRoles(item, showcase.roles) : []
  // Roles that no longer exist stay in the list under one shared name, so that an administrator
  // can still take them away from the item.
  const roles = [...showcase.roles, ...gone.map((id) => ({ id, name: goneName }))]
  const hasSso = !!useBrandConfigs()?.sso_url
  const linked = pageOf(showcase, item.rid)
  // What the draft is compared with. Two entries are derived rather than stored: the action
  // follows from which field of the item is filled, so an address starting with "tel:" gives PHONE
  // and an item with nothing filled gives PEER; the page starts as UPDATE if one is linked
  // already, otherwise as CREATE.
  const stored = {
    action: getShowcaseItemKind(item),
    uid: item.uid,
    params: paramsOf(item.params),
    url: item.url,
    is_sso_enabled: item.is_sso_enabled,
    text: item.text,
    live_stream_url: item.live_stream_url,
    page: { mode: linked ? 'UPDATE' : 'CREATE', title: linked?.title ?? '', freePage: null } as PageChoice,
    role_ids: item.role_ids,
    edit_role_ids: item.edit_role_ids,
  }
  const { fields, set, changes, seen, hasChanges } = useDraft(stored, ROLES)
  const url = usePictureUrl(item.image_id ? { fileId: item.image_id, accessHash: item.access_hash } : null)
  // Three states: undefined means untouched and shows the stored picture, null means removed, and
  // a file means replaced. Mixing up the first two would delete the picture on an unrelated save.
  const [picture, setPicture] = useKept<File | null | undefined>('picture', undefined)
  // Here null just means that no new file was chosen; the stored one then stays in use.
  const [media, setMedia] = useKept<File | null>('media', null)
  const { action } = fields
  const isDirty = hasChanges || picture !== undefined || media !== null
  const before = useBefore(item, isDirty)
  const { isBusy, save } = useSaving(onClose, 'common.simpleError')
  const handOver = useHandingOver(onClose)

  // Yields the fields of the chosen action alone. The caller lays them over NO_ACTION, so whatever
  // a case leaves out ends up as null in the item.
  const actionFields = async () => {
    switch (action) {
      case ShowcaseItemKind.PEER:
        // Pairs that lack a key or a value are dropped: of a=1 and b= only a=1 is written. An
        // empty uid is written as null.
        return { uid: fields.uid || null, params: fields.params.filter(({ key, value }) => key && value).map((pair) => ({ ...pair })) }
      case ShowcaseItemKind.URL:
        return { url: fields.url.trim(), is_sso_enabled: fields.is_sso_enabled }
      case ShowcaseItemKind.PAGE:
        // This only marks the item. The page itself is created or linked by linkPage during the
        // same save.
        return { has_internal_showcase: true }
      case ShowcaseItemKind.TEXT:
        return { text: fields.text.trim() }
      case ShowcaseItemKind.STREAM:
        return { live_stream_url: fields.live_stream_url.trim() }
      case ShowcaseItemKind.PHONE:
        // The phone step can't be chosen by hand, so the number is the stored one. It has to be
        // repeated, since NO_ACTION has just set url to null.
        return { url: item.url }
      default:
        // Reached by VIDEO, AUDIO and FILE, each of which has an entry in MEDIA. Without a new
        // file the stored media is written again, because NO_ACTION would otherwise erase it.
        return { media: media ? await sendMedia(showcase.peer, MEDIA[action]!.type, media) : (item.media ?? null) }
    }
  }
  /** Files are sent while the dialog is open. The changes then wait for a connection by themselves. */
  const send = async () => {
    if (!isDirty) return
    // Roles are split off because they don't affect what a press does. If only role_ids changed,
    // rest is empty, isActionChanged is false and the action fields stay out of the patch.
    const { role_ids, edit_role_ids, ...rest } = changes
    const isActionChanged = Object.keys(rest).length > 0 || media !== null
    // Both undefined and null skip the upload; the removal is written separately in the patch
    // below.
    const image = picture && (await answerNow(upload(showcase.peer, picture).done))
    // Order matters in the first entry: NO_ACTION clears all action fields, then the chosen ones
    // are put on top. Going from an address to the text "Hi" thus writes url: null and text: "Hi",
    // and getShowcaseItemKind, which takes the first filled field, finds TEXT.
    const patch = {
      ...(isActionChanged && { ...NO_ACTION, ...(await actionFields()) }),
      ...(image && { image_id: String(image.fileId), access_hash: String(image.accessHash), file_size: String(image.fileSize) }),
      ...(picture === null && { image_id: null, access_hash: null, file_size: null }),
      ...(role_ids && { role_ids: writeRoleIds(role_ids, showcase.roles) }),
      ...(edit_role_ids && { edit_role_ids: writeRoleIds(edit_role_ids, showcase.roles) }),
    }
    const work: Promise<void>[] = []
    // The linked page follows the action: with PAGE it is created, renamed or swapped according to
    // the draft, and with another action an already linked page is detached. A save of just roles
    // or the picture leaves it alone.
    if (isActionChanged && action === ShowcaseItemKind.PAGE) work.push(linkPage(showcase, item, linked, fields.page, seen.page))
    else if (isActionChanged && linked) work.push(detachPages(showcase, [item.rid]))
    // When the action is rewritten, the earlier values of the deciding fields go along with the
    // change. A patch without action fields carries none.
    const known = isActionChanged ? { seen: Object.fromEntries(DECIDED.map((name) => [name, before[name]])) } : {}
    if (Object.keys(patch).length > 0) work.push(showcaseItems.change(showcase.peer, 'admin_row_item', item.rid, patch, known))
    // The writes are not awaited here: the combined promise is handed over, and it rejects as soon
    // as one of them fails.
    handOver(Promise.all(work))
    return false
  }
  // Inputs for the kinds that need no file; the file kinds get theirs further down through MEDIA,
  // and PHONE has none. Text inputs take the focus only while nothing has changed. Choosing
  // another step is itself a change, so moving through the radio buttons by keyboard does not lose
  // the focus to an input.
  const content: Partial<Record<ShowcaseItemKind, ReactNode>> = {
    [ShowcaseItemKind.PEER]: (
      <Target uid={fields.uid} onChange={(uid) => set('uid', uid)}>
        <ItemParamsEditor value={fields.params} onChange={(params) => set('params', [...params])} />
      </Target>
    ),
    [ShowcaseItemKind.URL]: (
      <>
        <TextField
          label={text('externalLink')}
          type="url"
          value={fields.url}
          onChange={(next) => set('url', next)}
          autoFocus={!isDirty}
          testId="showcase-item-url"
        />
        {hasSso && <CheckboxField label={text('SSO')} value={fields.is_sso_enabled} onChange={(next) => set('is_sso_enabled', next)} />}
      </>
    ),
    [ShowcaseItemKind.PAGE]: (
      <PageLink showcase={showcase} linked={linked} value={fields.page} onChange={(page) => set('page', page)} autoFocus={!isDirty} />
    ),
    [ShowcaseItemKind.TEXT]: (
      <TextField
        label={text('text')}
        value={fields.text}
        onChange={(next) => set('text', next)}
        lines={2}
        autoFocus={!isDirty}
        testId="showcase-item-text"
      />
    ),
    [ShowcaseItemKind.STREAM]: (
      <TextField
        label={text('liveStream')}
        autoFocus={!isDirty}
        type="url"
        value={fields.live_stream_url}
        onChange={(next) => set('live_stream_url', next)}
      />
    ),
  }
  // Read from the stored item, not from the draft. It is shown and counted only under the step of
  // its own type: a stored audio file does not make the video step complete.
  const kept = mediaOf(item)
  /** A press on the item would do what was chosen. */
  const isComplete = {
    [ShowcaseItemKind.PEER]: !hasDuplicates(fields.params),
    [ShowcaseItemKind.URL]: !!fields.url.trim(),
    [ShowcaseItemKind.PAGE]: fields.page.mode !== 'ORPHAN' || !!fields.page.freePage,
    [ShowcaseItemKind.TEXT]: !!fields.text.trim(),
    [ShowcaseItemKind.PHONE]: true,
    [ShowcaseItemKind.STREAM]: !!fields.live_stream_url.trim(),
    [ShowcaseItemKind.VIDEO]: !!media || kept?.type === 'video',
    [ShowcaseItemKind.AUDIO]: !!media || kept?.type === 'audio',
    [ShowcaseItemKind.FILE]: !!media || kept?.type === 'file',
  }[action]
  // Submitting depends on isComplete even if just the roles or the picture changed. PEER without a
  // uid passes, so an item may do nothing at all, whereas URL with nothing but spaces does not.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={isDirty}
      fullScreenBelow="sm"
      titleFormattedMessageId="modals.showcaseEditImageItem.modalTitle"
      onSubmit={() => void save(send)}
      submitTextId="button.save"
      isBusy={isBusy}
      isSubmitDisabled={!isComplete}
      testId="showcase-edit-item"
    >
      <PictureField
        value={picture === undefined ? url : picture}
        onChange={setPicture}
        isRound={false}
        ratio={ratioOf(cellOf(showcase, item))}
        testId="showcase-image-input"
      />
      {roles.length > 0 && (
        <Roles
          roles={roles}
          value={fields}
          onChange={(next) => {
            // Both lists are set on each change because one tick can alter both: granting the
            // right to edit also adds the role to those who see.
            set('role_ids', next.role_ids)
            set('edit_role_ids', next.edit_role_ids)
          }}
        />
      )}
      <div className="mt-2 flex flex-col gap-1" role="radiogroup" aria-label={text('modalTitle')}>
        {STEPS.map(([step, name, hint]) => {
          const isOn = step === action
          // Undefined for kinds without a file, which leaves out the kept file and the file input.
          const media_ = MEDIA[step]
          return (
            <div key={step} className={cx('rounded-xl border transition-colors', isOn ? 'border-dividerBorder' : 'border-transparent')}>
              <label
                className={cx(
                  'relative flex cursor-pointer items-center gap-3 rounded-xl px-3 py-2.5',
                  step === ShowcaseItemKind.PHONE ? 'cursor-default opacity-50' : 'hover:bg-background-backgroundLight',
                )}
              >
                <input
                  type="radio"
                  name="showcase-action"
                  checked={isOn}
                  disabled={step === ShowcaseItemKind.PHONE}
                  onChange={() => set('action', step)}
                  data-testid={`showcase-action-${step}`}
                  className="peer sr-only"
                />
                <span className="size-5 shrink-0 rounded-full border-2 border-field transition-[border] peer-checked:border-6 peer-checked:border-primary peer-focus-visible:outline-2 peer-focus-visible:outline-offset-2 peer-focus-visible:outline-primary" />
                <span className="flex min-w-0 flex-col">
                  <span className="text-sm text-typo-primary leading-6">{capital(text(name))}</span>
                  <span className="text-typo-secondary text-xs leading-5">{capital(text(hint))}</span>
                </span>
              </label>
              {isOn && (
                <div className="px-4 pb-3 empty:hidden">
                  {content[step]}
                  {media_ && (
                    <>
                      {!media && kept?.type === media_.type && (
                        <div className="flex flex-col gap-2 pb-3">
                          {kept.type !== 'file' && <Player media={kept} isWaiting />}
                          <span className="flex gap-2 text-sm text-typo-secondary">
                            <bdi className="truncate">{kept.name}</bdi>
                            <span className="shrink-0">{formatFileSize(kept.size)}</span>
                          </span>
                        </div>
                      )}
                      <FileField
                        label={text(name)}
                        value={media}
                        onChange={setMedia}
                        {...(media_.accept && { accept: media_.accept })}
                        testId="showcase-item-media"
                      />
                    </>
                  )}
                </div>
              )}
            </div>
          )
        })}
      </div>
    </ModalFrame>
  )
}
