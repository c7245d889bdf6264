/*
 * Builds an object of operations over one engine's `core`. Most turn plain arguments such as text
 * ids and peers into the engine's own types, pass the work to `run` under the operation's name,
 * and turn the result back into plain values. `run` hands the action the account's modules first
 * and then the converted arguments. Others read a current value, post an event or return a handle
 * for a followed value. Nothing is kept here between calls; state lives in the modules and in
 * `core.bindings()`.
 */
import type {
  AuthStateName,
  BindingHandle,
  JsPeerResult,
  JsSticker,
  JsTyping,
  LoadFilterModel,
  LongArg,
  OptionalLong,
  PasswordFlag,
  PeerArg,
  UploadCallback,
} from '../../api'
import { longText } from '../../api/exact-json'
import { userPeer } from '../model/peer'
import { messageFilter, searchFilter } from '../modules/messages/dialogs/list-filter'
import { fromJsPeer, long, optionalLong } from '../plain/from-plain'
import { toMessage } from '../plain/message'
import { WalletTransactions } from '../schema'
import { stateName } from './api/account'
import { historyFilter } from './args'
import { createBindings } from './bound-value'
import type { Core } from './core'
import { messageConverter } from './messages-bind'
import { account, nothing } from './request'

/** What the engine can do beyond `Api`: this interface has no place for it, other programs on the engine may. */
export function moreOperations(core: Core) {
  const { modules, run, files } = core
  const { auth, events, preferences, push } = modules
  // Gives the flag as text. Both 'true' and 'false' count as true in a condition, so a caller has
  // to compare the string.
  const flag = async (asked: Promise<{ readonly hasPassword: boolean }>): Promise<PasswordFlag> => ({
    hasPassword: (await asked).hasPassword ? 'true' : 'false',
  })

  return {
    // Read at the moment of the call; it doesn't follow later changes.
    getAuthState: (): AuthStateName => stateName(auth.state),
    // Falls back to 0 when no phone number is stored. It is given as text because a long may not
    // fit exactly into a number.
    getAuthPhone: () => longText(preferences.getLong('auth_phone', 0n)),
    changeEmailSendCode: (email: string) => run('changeEmailSendCode', () => flag(auth.changeEmailSendCode(email))),
    // The `void (await ...)` here and below drops the engine's answer but still waits for it, so a
    // failure reaches the caller through `run`.
    changeEmail: (code: string, password?: string) => run('changeEmail', async () => void (await auth.changeEmail(code, password))),
    changePassword: (before?: string, after?: string) => run('changePassword', async () => void (await auth.changePassword(before, after))),
    forgetPasswordSendCode: () => run('forgetPasswordSendCode', async () => void (await auth.forgetPasswordSendCode())),
    changeForgetPassword: (code: string, password: string) =>
      run('changeForgetPassword', async () => void (await auth.changeForgetPassword(code, password))),
    // The phone number is converted before `run` is called and arrives as the second argument of
    // the action; the first, the account's modules, isn't needed.
    changePhoneNumberSendCode: (phone: LongArg) =>
      run('changePhoneNumberSendCode', (_, number) => flag(auth.changePhoneNumberSendCode(number)), long(phone)),
    changePhoneNumber: (code: string, password?: string) =>
      run('changePhoneNumber', async () => void (await auth.changePhoneNumber(code, password))),
    getUserCredentials: () =>
      run('getUserCredentials', async () => {
        // Without credentials the email is null and `hasPassword` is false. Here it is a real
        // boolean, unlike the text that `flag` gives.
        const { userCredentials } = await auth.getAuth()
        return { email: userCredentials?.email ?? null, hasPassword: userCredentials?.hasPassword ?? false }
      }),

    registerApplePush: (appId: number, token: string) => push.registerApplePush(appId, token),
    /** With one argument, the address at which a browser is woken. */
    registerApplePushKit: (...args: [endpoint: string] | [appId: number, token: string]) =>
      args.length === 1 ? push.registerWebPush(args[0]) : push.registerApplePushKit(...args),
    // Does nothing while there is no account, since contacts belong to one.
    onPhoneBookChanged: () => modules.hasAccount && modules.contacts.onPhoneBookChanged(),

    /** Connects to these endpoints from now on; with none, to those of the configuration. */
    setCustomEndpoints: (urls: readonly string[]) => modules.api.changeEndpoints(urls),

    /**
     * What `JsMessagesBind` follows of a conversation, or of the discussion under one of its messages. `close` it when it is no longer
     * shown.
     */
    openMessages(peer: PeerArg, parentId?: LongArg) {
      // Asks for the account's modules directly and not through `run`, because the caller needs
      // the lists at once and not a promise.
      const { chats } = account(modules).messages
      const of = fromJsPeer(peer)
      // Only a missing parent selects the conversation itself. With a parent such as '77' a thread
      // is opened, which has a list of its own, while `state` below remains that of the whole
      // conversation.
      const thread = parentId === undefined ? null : chats.openThread(of, long(parentId))
      return {
        list: thread?.list ?? chats.list(of),
        state: chats.model(of),
        /** Makes a filter from a mode and a parent: `filter({ mode: 'MEDIA' })`. */
        filter: messageFilter,
        converter: messageConverter(core.context, (listener) => modules.files.urls.addListener(listener)),
        peer: of,
        // Ends only a discussion opened by this call. For a plain conversation it does nothing.
        close: () => thread?.close(),
      }
    },

    /** Messages from the filter's date on, for the caller alone. */
    hotLoadHistory: (peer: PeerArg, filter: LoadFilterModel | null, isWhole = false, conductorId: OptionalLong = null) =>
      run(
        'hotLoadHistory',
        async ({ messages }, of, wanted, id) =>
          (await messages.hotLoadHistory(of, wanted, isWhole, id)).map((message) => toMessage(core.context, message, of)),
        fromJsPeer(peer),
        filter && historyFilter(filter),
        optionalLong(conductorId) ?? null,
      ),
    /** Loads the conversation back until this message, if it isn't there. */
    loadUntilSpecificMessage: (peer: PeerArg | null, rid: LongArg, date: LongArg) =>
      run(
        'loadUntilSpecificMessage',
        async ({ messages }, of, id, at) => toMessage(core.context, await messages.loadUntilSpecificMessage(of, id, at), of!),
        peer && fromJsPeer(peer),
        long(rid),
        Number(long(date)),
      ),

    // This and the four operations after it only post an event and return; whatever work follows
    // is up to the subscribers, and no result or failure is reported here.
    preInitChat: (peer: PeerArg) => events.post({ type: 'peer_chat_preload', peer: fromJsPeer(peer) }),
    onDialogsOpen: () => events.post({ type: 'dialogs_opened' }),
    onDialogsClosed: () => events.post({ type: 'dialogs_closed' }),
    onProfileOpen: (uid: number) => events.post({ type: 'peer_info_opened', peer: userPeer(uid) }),
    onProfileClosed: (uid: number) => events.post({ type: 'peer_info_closed', peer: userPeer(uid) }),
    // The peer is converted inside the action here, so a failure of the conversion happens within
    // `run`, like one of the engine.
    onMentionChanged: (peer: PeerArg, isMentioned: boolean) =>
      run('onMentionChanged', ({ messages }) => messages.onMentionChanged(fromJsPeer(peer), isMentioned)).then(nothing),
    getPinnedDialogsRawJson: () => account(modules).settings.getPinnedDialogsRawJson(),
    setPinnedDialogsRawJson: (json: string | null) => account(modules).settings.setPinnedDialogsRawJson(json),

    // Reads the present value once without following it. The first call of `core.bindings()`
    // creates the bindings, and later calls reuse them.
    getTyping: (peer: PeerArg): JsTyping => core.bindings().typing(fromJsPeer(peer)).get(),
    getStickers: (): readonly JsSticker[] => core.bindings().stickers.get(),
    bindUserBlocked(uid: number, callback: (value: { isBlocked: boolean }) => void): BindingHandle {
      // The model is fetched before the binding is made, so a missing account shows at the call
      // and not in the callback.
      const { isBlocked } = account(modules).users.model(uid)
      return createBindings(callback, (deliver) => isBlocked.subscribe((value) => deliver({ isBlocked: value }), true))
    },
    /** Whether a change of a group's picture, or with null of the own one, is under way. */
    bindAvatarChange: (gid: number | null, callback: (value: { isChanging: boolean }) => void): BindingHandle =>
      createBindings(callback, (deliver) =>
        account(modules)
          .profile.isChanging(gid)
          .subscribe((isChanging) => deliver({ isChanging }), true),
      ),
    /** What `bindSearch` delivers, but people only. */
    bindSearchedPeople: (callback: (people: readonly JsPeerResult[]) => void): BindingHandle =>
      createBindings(callback, (deliver) => {
        // Uses the same search list as the other followers; only the filter given with the
        // subscription differs.
        const { lists } = core.bindings()
        const isPerson = searchFilter('PRIVATE')
        // The same function object has to go to `subscribe` and `unsubscribe`, so it is kept in a
        // constant.
        const listener = (people: readonly JsPeerResult[]) => deliver(people)
        // An entry has to pass both tests: it is a person, and this client knows them. A person
        // found but unknown here is left out.
        lists.search.subscribe(listener, { filter: (item, all) => isPerson(item, all) && lists.isFindable(item) })
        return () => lists.search.unsubscribe(listener)
      }),
    // Returns the rid as text in the engine's own form, whether it was passed as text or as a
    // number. The callback is registered before that, so progress can reach it from then on.
    uploadProgress(rid: LongArg, callback: UploadCallback): string {
      files.follow(long(rid), callback)
      return longText(long(rid))
    },

    // Reads the present state when the action runs and asks for the opposite. If the call isn't
    // found, the missing value counts as off, so video is asked to be on.
    toggleCallVideo: (callId: LongArg) =>
      run('toggleCallVideo', ({ calls }, id) => calls.setVideoEnabled(id, !calls.getCall(id)?.isVideoEnabled.get()), long(callId)),

    revokeIntegrationToken: (gid: number) => run('revokeIntegrationToken', ({ groups }) => groups.revokeIntegrationToken(gid)),
    editName: (uid: number, name: string, surname?: string) => run('editName', ({ users }) => users.editName(uid, name, surname)),
    /** The older list, without filters. */
    getWalletTransactions: (offset: LongArg, limit: LongArg, accountNumber: string | null, ascending: boolean) =>
      run(
        'getWalletTransactions',
        async ({ wallet }, from, most) => {
          // A null account number becomes undefined, which is how the request leaves it open. The
          // offset is 0 when none is given, so the list starts at its beginning.
          const page = WalletTransactions({ offset: from, limit: most, accountNumber: accountNumber ?? undefined, ascending })
          const { transactions, count } = await wallet.request(page)
          // Takes `$` out of each row and turns the id into text; the other fields pass unchanged.
          // The count is given as text too.
          return { transactions: transactions.map(({ $: _, id, ...row }) => ({ ...row, id: String(id) })), count: longText(count) }
        },
        optionalLong(offset) ?? 0n,
        long(limit),
      ),
  }
}
