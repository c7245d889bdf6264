/*
 * Checks that 64-bit numbers pass through JSON without losing digits, and that hostile texts
 * neither slow the parser down nor leave dangerous values behind. Long numbers come out as decimal
 * texts, which `parseLong` turns into bigints; `writeJson` puts bigints back as bare digits.
 */
import { describe, expect, it } from 'vitest'
import { enhancedJsonParse, formatSortKey, parseJson, parseLong, writeJson } from './exact-json'

describe('exact JSON', () => {
  // 4611686018427387904 is 2 ** 62, which a number holds but prints as 4611686018427388000. The
  // first text differs from that print, the second from the exact value, so both stay texts.
  it.each([
    ['{"rid":-1234567890123456789}', { rid: '-1234567890123456789' }],
    ['[9007199254740991,9007199254740993]', [9007199254740991, '9007199254740993']],
    // Held exactly by a number, but printed with other digits.
    ['[4611686018427387904]', ['4611686018427387904']],
    ['[4611686018427388000]', ['4611686018427388000']],
    ['[0.1,0.12345678901234567891,1e400]', [0.1, '0.12345678901234567891', '1e400']],
    ['{"text":"a \\" 1234567890123456789, \\\\","n":1}', { text: 'a " 1234567890123456789, \\', n: 1 }],
    ['12345678901234567890', '12345678901234567890'],
  ])('reads %s', (text, value) => {
    expect(parseJson(text)).toEqual(value)
  })

  // Quotes around these digits would make a valid key of the first text, so a number is quoted
  // only before a comma, a closing bracket or the end.
  it.each(['{12345678901234567890:1}', '[12345678901234567890 1]', '[012345678901234567890]', '{"a":12345678901234567890.}'])(
    'refuses %s',
    (text) => {
      expect(() => parseJson(text)).toThrow(SyntaxError)
    },
  )

  // Patterns that begin anew at each character would need steps in the order of 400,000 squared
  // here.
  it.each([`[${'1'.repeat(400_000)}x`, `["${'\\"'.repeat(200_000)}1234567890123456789`, `1111111111111111${' '.repeat(400_000)}x`])(
    'refuses a hostile text quickly',
    (text) => {
      expect(() => parseJson(text)).toThrow(SyntaxError)
    },
  )

  it('reads a hostile number quickly', () => {
    const number = `1.${'0'.repeat(400_000)}1`
    expect(parseJson(`[${number}]`)).toEqual([number])
  })

  it('keeps a member named __proto__ harmless, with and without long numbers', () => {
    const value = parseJson('{"__proto__":{"admin":true},"rid":1234567890123456789}') as Record<string, unknown>
    expect(value.admin).toBeUndefined()
    // Neither path names a member of the object's own, so both are skipped and no prototype is
    // written to.
    enhancedJsonParse('{"a":1}', ['__proto__.polluted', 'constructor.name'])
    expect(({} as Record<string, unknown>).polluted).toBeUndefined()
  })

  it('gives nothing that fails when it is turned into a text', () => {
    // The third text spells the "t" as a code, so a search for "toString" alone would miss it.
    const hostile = [
      '{"toString":1,"a":2}',
      '[[{"toString":null}]]',
      '{"\\u0074oString":1}',
      '{"b":{"toString":1},"rid":1234567890123456789}',
    ]
    for (const text of hostile) expect(() => Object.values(parseJson(text) as object).map(String)).not.toThrow()
    expect(parseJson('{"toString":1,"a":2}')).toEqual({ a: 2 })
    // The depth of 5000 exceeds the 500 levels allowed. The same brackets inside a string are no
    // levels, so the next text passes.
    expect(() => parseJson('['.repeat(5000) + ']'.repeat(5000))).toThrow(SyntaxError)
    expect(parseJson(`"${'['.repeat(5000)}"`)).toHaveLength(5000)
  })

  it('turns the values at given paths into texts', () => {
    const text = '{"data":{"uid":12,"tag_ids":[1,2],"none":null}}'
    expect(enhancedJsonParse(text, ['data.uid', 'data.tag_ids', 'data.none', 'data.absent.deep'])).toEqual({
      data: { uid: '12', tag_ids: ['1', '2'], none: null },
    })
  })

  it('reads long strings beside long numbers', () => {
    const body = 'x\\n'.repeat(3_000_000)
    const value = parseJson(`{"body":"${body}","rid":1234567890123456789}`) as { body: string; rid: string }
    expect(value.body.length).toBe(6_000_000)
    expect(value.rid).toBe('1234567890123456789')
  })

  it('writes bigints as plain digits', () => {
    expect(writeJson({ rid: 1234567890123456789n, list: [1n, undefined, 'a"'], absent: undefined, none: null, day: new Date(0) })).toBe(
      '{"rid":1234567890123456789,"list":[1,null,"a\\""],"none":null,"day":"1970-01-01T00:00:00.000Z"}',
    )
  })

  it('reads and formats 64-bit texts', () => {
    expect(parseLong('-9223372036854775808')).toBe(-(2n ** 63n))
    // The third is 2 ** 63, one too many: it has 19 digits, but wraps to a negative value in 64
    // bits. `BigInt` would read '' as 0 and '0x10' as 16, so the pattern refuses them first.
    for (const bad of ['', null, '9223372036854775808', '12px', '1.5', '0x10']) expect(parseLong(bad)).toBeNull()
    expect(formatSortKey(42n, true)).toBe('+0000000000000000042')
    expect(formatSortKey(-5n, true)).toBe('-0000000000000000005')
    expect(formatSortKey(-5n, false)).toBe('-5')
  })
})
