/*
 * Turns a press on a showcase item into what it opens: a conversation, a dialog, another page, a
 * download or a web address. `useItemAction` takes the item's kind from the rules and branches on
 * it in `act`, while `run` wraps that with the busy state and the error notice. Conversations go
 * through `useOpenPeer`, which keeps the showcase page in the address and puts the peer behind it.
 * Web addresses are completed by `addressOf` first, and get a token from `signedAddress` when the
 * item asks for sign-on.
 */
import { useState } from 'react'
import { useLocation } from 'react-router'
import { Api, type JsGroup } from '../../api'
import type { Json } from '../../api/exact-json'
import { FileProgressStore } from '../../app/chat/transfers'
import { useBrandConfigs } from '../../app/frame/brand-configs'
import { askToJoin } from '../../app/frame/join'
import { openLatePage } from '../../app/frame/late-page'
import { isDesktop, openLink } from '../../app/host'
import { openModal } from '../../app/modals'
import { tell } from '../../app/notices'
import { holdsGroups } from '../../app/peers/group'
import { groupPath } from '../../app/peers/routes'
import { formatText } from '../../app/texts'
import { download, openFile, stopDownload } from '../../ui/conversation/media/downloads'
import { opensHere, rewriteLinkAddress } from '../../ui/conversation/text/address'
import { useNavigateKeepSearch } from '../../ui/kit/hooks/router'
import { getShowcaseItemKind, mediaOf, PHONE, ShowcaseItemKind } from './rules'
import { besideIt, pageOf, type RowItem, type Showcase, usePageAddress } from './showcase'
import { signedAddress } from './sso'

export interface Param {
  key: string
  value: string
}

/**
 * Accepts whatever JSON was stored: anything but an array gives an empty list, and entries without
 * a key are skipped. `[{ key: 'a', value: 1 }, null]` gives one param, `a` with the string '1'.
 */
export const paramsOf = (params: Json | undefined): Param[] =>
  Array.isArray(params)
    ? params.flatMap((one) => {
        const { key, value } = (one ?? {}) as { key?: Json; value?: Json }
        return key ? [{ key: String(key), value: String(value ?? '') }] : []
      })
    : []

const queryOf = (params: readonly Param[]): string =>
  params.length > 0 ? `?${new URLSearchParams(params.map(({ key, value }) => [key, value]))}` : ''

/** Opens a person or group beside the showcase; whoever isn't a member is asked to join first. */
export function useOpenPeer(): (uid: string, params?: readonly Param[]) => Promise<void> {
  const go = useNavigateKeepSearch()
  const { pathname } = useLocation()
  // The address without the conversation that is open now, so that a new one replaces it:
  // `/im/showcase/page/12/g5` becomes `/im/showcase/page/12`.
  const place = pathname.slice(0, pathname.length - besideIt(pathname).length)
  return async (uid, params = []) => {
    const peer = Api.getPeerFromUniqueId(uid)
    // For a person the params are not used; they end up only in the address of a group.
    if (peer.type === 'user') {
      if (!Api.getUser(peer.id)) await Api.loadAndGetUser(peer.id)
      return go(`${place}/${peer.key}`)
    }
    const group = Api.getGroup(peer.id) ?? (await Api.loadAndGetGroup(peer.id))
    // A group that holds other groups has a path of its own and leaves the showcase; any other
    // opens beside it, with the params as its query.
    const open = (joined: JsGroup) => go(holdsGroups(joined.type) ? groupPath(joined) : `${place}/${peer.key}${queryOf(params)}`)
    // A channel with a short name opens without membership.
    if (group.isMember || (group.type === 'channel' && group.shortName)) return open(group)
    // `open` is handed over as the callback and receives the joined group. The promise doesn't
    // wait for the answer, so the item isn't busy while the question stands.
    askToJoin(group, open)
  }
}

/** What a press on an item does, and whether that is under way. */
export function useItemAction(showcase: Showcase, item: RowItem): { run(): void; isBusy: boolean; isIdle: boolean } {
  const openPeer = useOpenPeer()
  const pages = usePageAddress()
  const brand = useBrandConfigs()
  const [isBusy, setBusy] = useState(false)
  const action = getShowcaseItemKind(item)

  const act = async (): Promise<void> => {
    switch (action) {
      case ShowcaseItemKind.PEER:
        return item.uid ? openPeer(item.uid, paramsOf(item.params)) : undefined
      case ShowcaseItemKind.PHONE:
        // The two control characters isolate the number as left-to-right, so that its plus sign
        // and digits keep their order inside right-to-left text.
        return openModal('info', { text: `${formatText('showcase.tellModal')}\n\u2066${item.url.slice(PHONE.length)}\u2069` })
      case ShowcaseItemKind.TEXT:
        return openModal('showcaseMedia', { text: { gid: showcase.group.id, rid: item.rid } })
      case ShowcaseItemKind.PAGE: {
        const page = pageOf(showcase, item.rid)
        return page && pages.open(page.rid)
      }
      case ShowcaseItemKind.VIDEO:
      case ShowcaseItemKind.AUDIO:
        return openModal('showcaseMedia', { media: mediaOf(item)! })
      case ShowcaseItemKind.STREAM:
        return openModal('showcaseMedia', { stream: item.live_stream_url })
      case ShowcaseItemKind.FILE: {
        const { fileId, accessHash, name, size } = mediaOf(item)!
        // Read at the moment of the press, not subscribed to: a press during a download stops it,
        // and a file that already has a path is opened instead of fetched again.
        const transfer = FileProgressStore.getState()[fileId]
        if (transfer?.downloadStatus === 'DOWNLOADING') return stopDownload(fileId)
        const fileUrl = await Api.getFileUrl(fileId, accessHash)
        if (!fileUrl) throw new Error('The file has no address')
        const file = { fileReference: { fileId, accessHash, fileName: name, fileSize: size }, fileUrl, fileName: name, fileExtension: null }
        // The desktop program keeps what it has fetched.
        return transfer?.path ? openFile(file) : download(file)
      }
      case ShowcaseItemKind.URL: {
        const address = addressOf(item.url)
        // The rewritten address serves to decide whether the link stays inside the program, and to
        // go there. Outside links and the sign-on get the address as it was written.
        const target = rewriteLinkAddress(address)
        // As in messages: a second window of the program would end this one.
        if (target.startsWith('#') || (opensHere(target) && !isDesktop())) return location.assign(target)
        if (!item.is_sso_enabled) return void openLink(address)
        // Caught here so that a failed sign-on shows its own dialog. Otherwise the error would
        // reach `run`, which has only the general notice.
        try {
          await openLatePage(await signedAddress(brand, address))
        } catch (error) {
          console.error('The sign-on failed', error)
          openModal('info', { textId: 'modals.info.authError' })
        }
      }
    }
  }
  const run = () => {
    if (isBusy) return
    setBusy(true)
    // Since `act` is async, whatever it throws arrives as a rejection, and `finally` frees the
    // item on success and failure alike.
    act()
      .catch((error: unknown) => {
        console.error('The item could not be opened', error)
        tell('common.simpleError')
      })
      .finally(() => setBusy(false))
  }
  // `PEER` is also the kind of an item with nothing filled in, so the missing `uid` is what tells
  // an idle item from a real conversation.
  return { run, isBusy, isIdle: action === ShowcaseItemKind.PEER && !item.uid }
}

/** People write "example.com" and mean the web page. */
export const addressOf = (url: string): string => (/^[a-z][a-z\d+.-]*:/i.test(url.trim()) ? url.trim() : `https://${url.trim()}`)
