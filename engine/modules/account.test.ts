import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Gateway, startGateway } from '../../gateway/gateway'
import { userPeer } from '../model/peer'
import { displayName } from '../model/user'
import { setLogHandler } from '../runtime/log'
import { TestClock } from '../runtime/test-surroundings'
import { TestEngine } from './test-engine'

let clock: TestClock
let gateway: Gateway
const engines: TestEngine[] = []

beforeEach(async () => {
  setLogHandler(process.env.ENGINE_LOG ? (tag, level, text) => process.stdout.write(`[${level}] ${tag}: ${text}\n`) : () => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  clock = new TestClock()
  gateway = await startGateway({ clock, seed: 'small' })
})

afterEach(async () => {
  for (const engine of engines.splice(0)) engine.stop()
  await gateway.close()
  setLogHandler(null)
  vi.restoreAllMocks()
})

function newEngine(): TestEngine {
  const engine = new TestEngine(gateway, { clock })
  engines.push(engine)
  return engine
}

const [SARA, DANIEL] = ['09121111111', '09122222222'] as const

describe('signing in', () => {
  test('somebody new signs up, and is still signed in after a restart', async () => {
    const engine = newEngine()
    const { auth } = engine.modules
    expect(await engine.wait(auth.startPhoneAuth(989350000000n))).toBe('CODE_VALIDATION_PHONE')
    await expect(engine.wait(auth.validateCode('00000'))).rejects.toMatchObject({ tag: 'PHONE_CODE_INVALID' })
    expect(await engine.wait(auth.validateCode(gateway.loginCode))).toBe('SIGN_UP')
    expect(await engine.wait(auth.signUp('نیلوفر', 'راد'))).toBe('LOGGED_IN')
    const uid = auth.myUid
    expect(uid).toBeGreaterThan(0)

    engine.restart()
    expect(engine.modules.auth.isLoggedIn).toBe(true)
    expect(engine.modules.auth.myUid).toBe(uid)
    expect(engine.modules.users.get(uid)).toMatchObject({ name: 'نیلوفر', surname: 'راد' })
    await engine.wait(engine.modules.users.editMyAbout('درباره'))
  })
})
