/*
 * Drives a real gateway inside the test process from three sides: clients that speak the protocol
 * through a broker, accounts that call methods directly, and plain HTTP or WebSocket requests. A
 * test calls `start` first, since `client` connects to whatever gateway the shared variable holds
 * at that moment. Whatever must be ended is pushed onto `stops`, and the hook after each test runs
 * that list backwards. Tests of a restart take entries out of the list early and then call `start`
 * again on the same folder. Timeouts follow the clock in `surroundings`, which tests move by hand
 * instead of waiting.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { setLogHandler } from '../engine/runtime/log'
import { ApiBroker, type RpcException } from '../engine/runtime/net/broker'
import { memoryKey, noEvents, testNetwork } from '../engine/runtime/net/test-network'
import { type TestSurroundings, testSurroundings } from '../engine/runtime/test-surroundings'
import * as auth from '../engine/schema/auth'
import type { Call } from '../engine/schema/codec'
import { CommitFileUpload, GetFileUploadPartUrl, GetFileUploadUrl, GetFileUrls } from '../engine/schema/files'
import * as messages from '../engine/schema/messages'
import { GetBrandConfigs, InitWebaction } from '../engine/schema/settings'
import { DocumentMessage, MapValue, TextMessage } from '../engine/schema/structs'
import { GetDifference, GetReferencedEntitites, GetState } from '../engine/schema/sync'
import { EditName, LoadFullUsers } from '../engine/schema/users'
import { type Gateway, startGateway } from './gateway'

let gateway: Gateway
let surroundings: TestSurroundings
/**
 * Kept in order of creation and run in reverse: brokers stop before their gateway closes, and a
 * data folder is removed only after the gateway that uses it. Tests that index or pop this list
 * rely on that order.
 */
const stops: (() => unknown)[] = []

beforeEach(() => {
  setLogHandler(() => {})
  surroundings = testSurroundings({ seed: 1 })
})
afterEach(async () => {
  // `splice(0)` also empties the list, so nothing is left to be ended a second time after the next
  // test.
  for (const stop of stops.splice(0).reverse()) await stop()
  setLogHandler(null)
})

async function start(options: Parameters<typeof startGateway>[0] = {}): Promise<void> {
  // Options come last and win even when they are undefined: `loginCode: undefined` removes the
  // fixed code, so that the gateway keeps or draws its own.
  gateway = await startGateway({ clock: surroundings.clock, loginCode: '12345', ...options })
  // Reads the variable when it runs, not now. After a second `start` in one test, both entries
  // close the newest gateway, which is harmless because `close` keeps a single promise. The
  // earlier gateway must therefore be closed by the test before it starts another.
  stops.push(() => gateway.close())
}

/** A client of its own, with nothing but its key. */
function client(key = memoryKey()) {
  const broker = new ApiBroker(testNetwork(gateway, surroundings), key, noEvents)
  broker.start()
  stops.push(() => broker.stop())
  return async <A>(call: Call<A>): Promise<A> => {
    // Wrapped in an object, so that an answer or error that is itself undefined still counts as an
    // end.
    let end: { answer: A } | { error: unknown } | undefined
    // Both outcomes are caught here, so a refusal waits in `end` until the clock has run, rather
    // than surfacing as an unhandled rejection. It is thrown to the caller below.
    broker.request(call).then(
      (answer) => (end = { answer }),
      (error) => (end = { error }),
    )
    await surroundings.clock.until(() => end !== undefined)
    if (end && 'answer' in end) return end.answer
    throw end?.error
  }
}
type Client = ReturnType<typeof client>

const startAuth = (phone: bigint, language = 'fa') =>
  auth.StartPhoneAuth({
    phoneNumber: phone,
    appId: 1,
    apiKey: '',
    deviceHash: new Uint8Array(32),
    deviceTitle: 'Test',
    preferredLanguages: [language],
  })
async function logIn(ask: Client, phone: bigint) {
  const { transactionHash } = await ask(startAuth(phone))
  // The same digits as the code 12345, in Persian script; tests that send Latin digits cover the
  // other spelling.
  return ask(auth.ValidateCode({ transactionHash, code: '۱۲۳۴۵' }))
}
/**
 * Turns the outcome into one string, such as '400 PHONE_CODE_INVALID', or 'done' for any success,
 * so that code and tag are compared together.
 */
const refusal = (promise: Promise<unknown>) =>
  promise.then(
    () => 'done',
    (error: RpcException) => `${error.code} ${error.tag}`,
  )

describe('logging in', () => {
  test('by a code, and up when the number is new', async () => {
    await start({ seed: 'small' })
    const ask = client()
    expect(JSON.parse((await ask(GetBrandConfigs({ appId: 1 }))).jsConfig)).toMatchObject({ authentication_type: 1, account_price: {} })
    // Before a login nothing may make the client believe that one was ended.
    expect(await refusal(ask(GetState({})))).toBe('400 NOT_LOGGED_IN')
    // Numbers are written in several ways throughout these tests: bare as here, with 98 in front,
    // or with a leading zero and spaces. All must lead to the same seeded account.
    expect((await logIn(ask, 9121111111n)).user).toMatchObject({ name: 'سارا' })
    expect((await ask(messages.DialogsCount({}))).value).toBe(2)

    const stranger = client()
    expect(await refusal(stranger(auth.ValidateCode({ transactionHash: 'x', code: '12345' })))).toBe('400 PHONE_CODE_EXPIRED')
    const { transactionHash } = await stranger(startAuth(905320000000n))
    expect(await refusal(stranger(auth.ValidateCode({ transactionHash, code: '54321' })))).toBe('400 PHONE_CODE_INVALID')
    // Signing up needs a transaction whose code was already entered correctly. The same hash is
    // refused here, and accepted below once the right code has gone through, even though that step
    // itself ended in PHONE_NUMBER_UNOCCUPIED.
    expect(await refusal(stranger(auth.SignUp({ transactionHash, name: 'New' })))).toBe('400 PHONE_CODE_INVALID')
    expect(await refusal(stranger(auth.ValidateCode({ transactionHash, code: '12345' })))).toBe('400 PHONE_NUMBER_UNOCCUPIED')
    expect((await stranger(auth.SignUp({ transactionHash, name: 'New' }))).user).toMatchObject({ name: 'New' })
  })

  test('a login on another device leaves the language of the account alone', async () => {
    await start({ seed: 'small' })
    await logIn(client(), 9121111111n)
    const second = client()
    // Asks for 'en', while the first login asked for 'fa'; the account must still say 'fa'
    // afterwards.
    const { transactionHash } = await second(startAuth(9121111111n, 'en'))
    await second(auth.ValidateCode({ transactionHash, code: '12345' }))
    const { fullUsers } = await second(LoadFullUsers({ userPeers: [gateway.account('09121111111').userPeer] }))
    expect(fullUsers[0]!.preferredLanguages).toEqual(['fa'])
  })

  test('nobody takes the address by which a colleague logs in', async () => {
    await start({ seed: 'small' })
    const [sara, daniel] = gateway.demo.phones.map((phone) => gateway.account(phone))
    const take = (account: typeof sara, email: string) => {
      account!.call(auth.ChangeEmailSendCode({ email }))
      account!.call(auth.ChangeEmail({ code: '12345' }))
    }
    take(daniel, 'Daniel@example.org')
    // Differs from Daniel's address in upper and lower case alone, so it counts as taken. Daniel
    // himself may set it again in another spelling, as the next step shows.
    expect(() => take(sara, 'daniel@Example.org')).toThrow('EMAIL_OCCUPIED')
    take(daniel, 'daniel@example.org')
    const ask = client()
    const asked = { appId: 1, apiKey: '', deviceHash: new Uint8Array(32), deviceTitle: 'Test', preferredLanguages: [] }
    const { transactionHash } = await ask(auth.StartEmailAuth({ email: 'daniel@example.org', ...asked }))
    expect((await ask(auth.ValidateCode({ transactionHash, code: '12345' }))).user?.id).toBe(daniel!.id)
  })

  test('a login that another device ended hears of it, and only then 403', async () => {
    await start({ seed: 'small' })
    const [first, second] = [client(), client()]
    await logIn(first, 989121111111n)
    await logIn(second, 989121111111n)
    const { sessions } = await first(auth.GetAuthSessions({}))
    expect(sessions.map((session) => session.authHolder).sort()).toEqual(['OTHERDEVICE', 'THISDEVICE'])
    await first(auth.TerminateSession({ id: sessions.find((session) => session.authHolder === 'OTHERDEVICE')!.id }))
    // The ended login gets 403 once. After that the same key counts as a device without a login,
    // and may ask for what needs none.
    expect(await refusal(second(GetState({})))).toBe('403 USER_NOT_AUTHORIZED')
    expect(await refusal(second(GetBrandConfigs({ appId: 1 })))).toBe('done')
  })

  test('requests that nobody answers, and those that a test spoils, end in an error', async () => {
    await start({ seed: 'small' })
    const ask = client()
    await logIn(ask, 989121111111n)
    expect(await refusal(ask(InitWebaction({ actionName: 'x', params: MapValue({}) })))).toBe('400 METHOD_UNKNOWN')
    // Bound to the header of GetState, so the failure stays queued while DialogsCount passes, hits
    // the next GetState and is then used up.
    gateway.failNext('BUSY', GetState.header, 500)
    expect(await refusal(ask(messages.DialogsCount({})))).toBe('done')
    expect(await refusal(ask(GetState({})))).toBe('500 BUSY')
    expect(await refusal(ask(GetState({})))).toBe('done')
  })
})

test('keys, logins, messages, files and the log of changes outlive the process together', async () => {
  const data = mkdtempSync(path.join(tmpdir(), 'gateway-test-'))
  stops.push(() => rmSync(data, { recursive: true }))
  await start({ data, seed: 'small' })
  const key = memoryKey()
  const ask = client(key)
  await logIn(ask, 989121111111n)
  // Taken before Daniel writes, so the difference asked for after the restart must hold exactly
  // his one message.
  const position = await ask(GetState({}))
  const [sara, daniel] = gateway.demo.phones.map((phone) => gateway.account(phone))
  daniel!.call(messages.SendMessage({ peer: sara!.peer, rid: 5000n, message: TextMessage({ text: 'while you were away' }) }))
  const { publicKey } = gateway
  // Entry 0 removes the folder and has to stay for the end of the test; everything after it is
  // ended now, the client first.
  for (const stop of stops.splice(1).reverse()) await stop()

  await start({ data, seed: 'small' })
  expect(gateway.publicKey).toBe(publicKey)
  // The old key without a new login: the requests below succeed only if the gateway kept both the
  // key and its login.
  const again = client(key)
  const missed = await again(GetDifference({ seq: position.seq, state: position.state }))
  expect(missed.updates).toHaveLength(1)
  expect(missed.users.map((user) => user.name)).toContain('Daniel')
  // Still two, because a folder that was seeded once is not seeded again, although `seed` is given
  // both times.
  expect((await again(messages.DialogsCount({}))).value).toBe(2)
})

test.runIf(existsSync('/proc/self/stat'))('a killed gateway leaves its folder free, whoever bears its number now', async () => {
  const data = mkdtempSync(path.join(tmpdir(), 'gateway-test-'))
  stops.push(() => rmSync(data, { recursive: true }))
  const mark = path.join(data, 'gateway.pid')
  // The parent serves as a process that surely lives and is not this one. The program name in
  // brackets may contain spaces, so counting begins behind it, at field 3; index 19 is then field
  // 22, the time at which the process started.
  const began = readFileSync(`/proc/${process.ppid}/stat`, 'utf8').split(') ')[1]!.split(' ')[19]
  writeFileSync(mark, `${process.ppid} ${began}`)
  await expect(startGateway({ data })).rejects.toThrow('Another gateway')
  // The same process number with another start time: the number has passed to somebody else, so
  // the mark no longer holds the folder.
  writeFileSync(mark, `${process.ppid} 1`)
  await start({ data })
})

test('a connection that somebody recorded does nothing when it is played again, also after a restart', async () => {
  const data = mkdtempSync(path.join(tmpdir(), 'gateway-'))
  stops.push(() => rmSync(data, { recursive: true }))
  await start({ data, seed: 'small' })
  const recorded: Uint8Array[][] = []
  // The listener needs the gateway itself, because the variable is about to point to the copy;
  // calling through the variable would make it call itself without end.
  const real = gateway
  const listener: typeof gateway.openSocket = (address, events) => {
    const socket = real.openSocket(address, events)
    const bytes: Uint8Array[] = []
    recorded.push(bytes)
    const send = (sent: Uint8Array) => {
      bytes.push(sent)
      socket.send(sent)
    }
    return { close: () => socket.close(), send }
  }
  // Must happen before `client()`, which hands the current value to its network.
  gateway = { ...real, openSocket: listener }
  const ask = client()
  await logIn(ask, 9121111111n)
  await ask(EditName({ name: 'Old' }))
  // Stops the client before its gateway goes. The entry that closes the gateway stays in the list
  // and will serve the next one.
  stops.pop()!()
  await real.close()

  await start({ data })
  const sara = gateway.account('0912 111 1111')
  const nameNow = () => sara.call(GetReferencedEntitites({ users: [sara.userPeer] })).users[0]!.name
  // Set after the restart, so a replayed EditName that took effect would show by turning the name
  // back to 'Old'.
  sara.call(EditName({ name: 'New' }))
  for (const bytes of recorded) {
    const heard: Uint8Array[] = []
    const socket = gateway.openSocket('', { opened() {}, received: (answer) => heard.push(answer), closed() {} })
    for (const sent of bytes) socket.send(sent)
    await surroundings.clock.pass(1000)
    // Proves that the bytes arrived and were answered; otherwise an unchanged name would say
    // nothing.
    expect(heard.length).toBeGreaterThan(0)
  }
  expect(nameNow()).toBe('New')
})

test('only the own page and programs come in, by the names of this machine, and the inner network is no business of theirs', async () => {
  await start({ page: 'http://127.0.0.1:4400/' })
  const connect = (headers: Record<string, string>) =>
    new Promise((resolve) => {
      const socket = new WebSocket(gateway.url.replace('http', 'ws'), { headers })
      // `terminate` returns undefined, so this closes the socket and still resolves to 'in'.
      socket.on('open', () => resolve(socket.terminate() ?? 'in')).on('error', () => resolve('out'))
    })
  // Programs send no Origin and come in. A page needs the right host and port, and a foreign Host
  // is turned away even without an Origin.
  const tries: Record<string, string>[] = [
    {},
    { Origin: 'http://127.0.0.1:4400' },
    { Origin: 'http://localhost:4400' },
    { Origin: 'https://app.localhost' },
    { Origin: 'https://evil.example' },
    { Origin: 'http://127.0.0.1:4401' },
    { Origin: 'null' },
    { Host: 'evil.example' },
  ]
  expect(await Promise.all(tries.map(connect))).toEqual(['in', 'in', 'in', 'in', 'out', 'out', 'out', 'out'])

  const device = createServer((_, response) => response.setHeader('ETag', '7').setHeader('Set-Cookie', 'a=b').end())
  await new Promise<void>((ready) => device.listen(0, '127.0.0.1', ready))
  stops.push(() => device.close())
  const { port } = device.address() as AddressInfo
  const ask = async (host: string, origin = 'http://127.0.0.1:4400') => {
    const url = new URL('openapi/v1/client/urlHeaders', gateway.url)
    const answer = await fetch(url, {
      method: 'POST',
      headers: { Origin: origin },
      body: JSON.stringify({ url: `http://${host}:${port}/` }),
    })
    return answer.ok ? answer.json() : answer.status
  }
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const host of ['127.0.0.1', 'localhost', '[::1]', '[::ffff:127.0.0.1]', '0x7f.1', '169.254.169.254'])
    expect([host, await ask(host)]).toEqual([host, 502])
  expect(await ask('127.0.0.1', 'https://evil.example')).toBe(403)
  warnings.mockRestore()
  // Here the gateway is the first entry, so only it is ended; the device keeps its port for the
  // second half.
  for (const stop of stops.splice(0, 1)) await stop()
  await start({ page: 'http://127.0.0.1:4400/', innerHosts: ['localhost'] })
  const headers = await ask('localhost')
  // The ETag is passed on, the cookie is held back.
  expect([headers.etag, 'set-cookie' in headers]).toEqual(['7', false])
})

test('a code that was given once holds for later starts, too', async () => {
  const data = mkdtempSync(path.join(tmpdir(), 'gateway-test-'))
  stops.push(() => rmSync(data, { recursive: true }))
  for (const [given, holds] of [
    ['54321', '54321'],
    [undefined, '54321'],
  ] as const) {
    await start({ data, loginCode: given })
    expect(gateway.loginCode).toBe(holds)
    // Ends only the first gateway, to free the folder for the second round; the last one is left
    // to the hook.
    if (given) await stops.pop()!()
  }
})

test('the code is drawn once; neither a new one nor a thousand for others give new tries, or take away those of somebody else', async () => {
  const data = mkdtempSync(path.join(tmpdir(), 'gateway-test-'))
  stops.push(() => rmSync(data, { recursive: true }))
  const codes = []
  for (let n = 0; n < 2; n++) {
    await start({ data, seed: 'small', loginCode: undefined })
    codes.push(gateway.loginCode)
    if (n === 0) await stops.pop()!()
  }
  expect(codes[0]).toMatch(/^\d{5}$/)
  expect(codes[1]).toBe(codes[0])
  const ask = client()
  const daniel = client()
  // Fetched before the flood and used after it: 1200 logins begun for other numbers must not push
  // this one out.
  const { transactionHash: his } = await daniel(startAuth(9122222222n))
  // It would go out with the profile.
  expect(await refusal(daniel(startAuth(9122222222n, 'x'.repeat(300))))).toBe('400 TEXT_TOO_LONG')
  const flood = gateway.account('0912 999 9999')
  // Whatever code was drawn, this one differs from it.
  const wrong = codes[0] === '00000' ? '00001' : '00000'
  const answers = []
  for (let n = 0; n < 12; n++) {
    // A fresh transaction for each try, yet after ten wrong codes the answer becomes CODE_WAIT:
    // tries are counted across transactions, not within each.
    const { transactionHash } = await ask(startAuth(9121111111n))
    answers.push(await refusal(ask(auth.ValidateCode({ transactionHash, code: wrong }))))
    for (let other = 0; other < 100; other++) flood.call(startAuth(9130000000n + BigInt(100 * n + other)))
  }
  expect((await daniel(auth.ValidateCode({ transactionHash: his, code: codes[0]! }))).user).toBeDefined()
  expect(answers).toEqual([...Array(10).fill('400 PHONE_CODE_INVALID'), ...Array(2).fill('400 CODE_WAIT')])
  await surroundings.clock.pass(11 * 60_000)
  const { transactionHash } = await ask(startAuth(9121111111n))
  expect((await ask(auth.ValidateCode({ transactionHash, code: codes[0]! }))).user).toMatchObject({ name: 'سارا' })
})

test('what somebody has put wrongly among the updates ends nothing else', async () => {
  const updates = mkdtempSync(path.join(tmpdir(), 'updates-'))
  // The comma before the closing brace makes this invalid JSON, and the next line puts a folder
  // where a file is expected.
  writeFileSync(path.join(updates, 'manifest.json'), '{ "version": "13.0", "file": "setup.bin", }')
  mkdirSync(path.join(updates, 'setup.bin'))
  // Hides the shared variable and is not in `stops`, so the test has to close it itself.
  const gateway = await startGateway({ updates })
  const ask = async (address: string) => (await fetch(gateway.url + address)).status
  const said = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect([await ask('openapi/changes/v1/WEB/1/12.0/update'), await ask('updates/setup.bin'), await ask('')]).toEqual([204, 503, 200])
  expect(said.mock.calls[0]![0]).toMatch(/^No update is offered: .*manifest\.json is no JSON/)
  said.mockRestore()
  await gateway.close()
  rmSync(updates, { recursive: true })
})

describe('files', () => {
  test('go up in blocks and come down in ranges, under addresses that expire', async () => {
    await start()
    let [ali, sara] = [gateway.account('0912 000 0001'), gateway.account('0912 000 0002')]
    // Two full blocks and one byte, 262,145 in all. The pattern repeats every 251 bytes, which
    // does not divide the block size: block 0 begins with 0 and block 1 with 99, so swapped blocks
    // would be noticed.
    const bytes = Uint8Array.from({ length: 131_072 * 2 + 1 }, (_, n) => (n * 7) % 251)
    const { uploadKey } = ali.call(GetFileUploadUrl({ expectedSize: bytes.length }))
    const partUrl = (partNumber: number) => ali.call(GetFileUploadPartUrl({ partNumber, partSize: 131_072, uploadKey })).url
    const put = async (part: number, body = bytes.slice(part * 131_072, (part + 1) * 131_072)) =>
      (await fetch(partUrl(part), { method: 'PUT', body })).status
    // Out of order, with block 0 sent twice at once. Block 1 is still missing, so the commit below
    // must fail without using up the upload.
    expect(await Promise.all([put(2), put(0), put(0)])).toEqual([204, 204, 204])
    expect(() => ali.call(CommitFileUpload({ uploadKey, fileName: 'x' }))).toThrow('PARTS_MISSING')
    // Too short, one byte too long, then right: refused attempts leave the block open for a proper
    // one.
    expect([await put(1, new Uint8Array(5)), await put(1, new Uint8Array(131_073)), await put(1)]).toEqual([400, 413, 204])
    expect(() => sara.call(CommitFileUpload({ uploadKey, fileName: 'x' }))).toThrow('UPLOAD_NOT_FOUND')
    const { fileLocation } = ali.call(CommitFileUpload({ uploadKey, fileName: '../گزارش <b>.html' }))

    const [{ url } = { url: '' }] = sara.call(GetFileUrls({ files: [fileLocation] })).fileUrls
    const whole = await fetch(url)
    expect(Buffer.compare(new Uint8Array(await whole.arrayBuffer()), bytes)).toBe(0)
    // A page that somebody sent must not run under this address.
    expect(whole.headers.get('content-type')).toBe('application/octet-stream')
    expect(whole.headers.get('content-disposition')).toMatch(/^attachment; filename\*=UTF-8''[\w%.-]+$/)
    expect(whole.headers.get('access-control-allow-origin')).toBe('*')
    // Both ends of a range are included, so these are four bytes, two on each side of the border
    // between blocks 0 and 1; `slice` leaves its end out, hence 131,074.
    const part = await fetch(url, { headers: { Range: 'bytes=131070-131073' } })
    expect([part.status, part.headers.get('content-range')]).toEqual([206, `bytes 131070-131073/${bytes.length}`])
    expect(new Uint8Array(await part.arrayBuffer())).toEqual(bytes.slice(131_070, 131_074))
    expect((await fetch(url, { headers: { Range: 'bytes=999999-' } })).status).toBe(416)

    expect(sara.call(GetFileUrls({ files: [{ ...fileLocation, accessHash: 1n }] })).fileUrls).toEqual([])
    expect((await fetch(`${url.slice(0, -2)}xx`)).status).toBe(403)
    const later = () => ali.call(GetFileUrls({ files: [fileLocation] })).fileUrls[0]!.url
    // `expired` was given to Sara and `ended` to Ali. His signing out ends only his own address
    // with 410; hers works until seven hours have passed.
    const [expired, ended] = [url, later()]
    ali.call(auth.SignOut({}))
    expect([(await fetch(expired)).status, (await fetch(ended)).status]).toEqual([200, 410])
    // The earlier account signed out, so it is opened anew for the messages sent below.
    ali = gateway.account('0912 000 0001')
    await surroundings.clock.pass(7 * 3_600_000)
    expect((await fetch(expired)).status).toBe(410)

    const document = (accessHash: bigint) =>
      DocumentMessage({ ...fileLocation, $: undefined, accessHash, fileSize: 1, name: 'x', mimeType: '' } as never)
    // A file can be sent on only with its right access hash; a guessed one is refused as if the
    // file did not exist.
    const send = (accessHash: bigint) => ali.call(messages.SendMessage({ peer: sara.peer, rid: 5000n, message: document(accessHash) }))
    expect(() => send(5n)).toThrow('FILE_NOT_FOUND')
    send(fileLocation.accessHash)
  })

  test('an empty file has no blocks', async () => {
    await start()
    const ali = gateway.account('0912 000 0001')
    const { uploadKey } = ali.call(GetFileUploadUrl({ expectedSize: 0 }))
    // Committed without a single PUT: with size 0 no part can be missing.
    const { fileLocation } = ali.call(CommitFileUpload({ uploadKey, fileName: 'empty.txt' }))
    const [{ url } = { url: '' }] = ali.call(GetFileUrls({ files: [fileLocation] })).fileUrls
    const answer = await fetch(url)
    expect([answer.status, await answer.text()]).toEqual([200, ''])
  })
})
