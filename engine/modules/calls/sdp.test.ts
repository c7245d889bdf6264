/*
 * Runs whole descriptions through parser, reordering and writer and compares the exact text, then
 * gives the parser broken input and checks which error stops it.
 */
import { expect, test } from 'vitest'
import { parseSdp, preferIsac, writeSdp } from './sdp'

const HEAD = 'v=0\r\no=- 1 2 IN IP4 127.0.0.1\r\ns=-\r\nt=0 0\r\n'
const lines = (...all: string[]) => HEAD + all.map((line) => `${line}\r\n`).join('')

test('iSAC moves to the front of its medium, with all that belongs to it', () => {
  const given = lines(
    'm=audio 9 UDP/TLS/RTP/SAVPF 111 103 9 110',
    'c=IN IP4 0.0.0.0',
    'a=recvonly',
    'a=sendrecv',
    'a=mid:0',
    'a=rtpmap:111 opus/48000/2',
    'a=rtcp-fb:111 transport-cc',
    'a=fmtp:111 minptime=10;useinbandfec=1',
    'a=rtpmap:103 ISAC/16000',
    'a=fmtp:110 0-16',
    'a=rtpmap:63 red/48000/2',
    'm=video 9 UDP/TLS/RTP/SAVPF 96',
    'a=inactive',
    'a=rtpmap:96 VP8/90000',
  )
  // Line feeds go in and CRLF comes out. The later of the two direction lines wins, and payload 63
  // disappears because the medium line doesn't list it.
  expect(preferIsac(given.replaceAll('\r\n', '\n'))).toBe(
    lines(
      'm=audio 9 UDP/TLS/RTP/SAVPF 103 111 9 110',
      'a=sendrecv',
      'a=rtpmap:103 ISAC/16000',
      'a=rtpmap:111 opus/48000/2',
      'a=fmtp:111 minptime=10; useinbandfec=1;',
      'a=rtcp-fb:111 transport-cc',
      'a=fmtp:110 0-16;',
      'c=IN IP4 0.0.0.0',
      'a=mid:0',
      'm=video 9 UDP/TLS/RTP/SAVPF 96',
      'a=inactive',
      'a=rtpmap:96 VP8/90000',
    ),
  )
  // Without iSAC the very same text has to come back, although a rewrite would have moved and
  // dropped lines.
  const without = given.replace('ISAC', 'CN')
  expect(preferIsac(without)).toBe(without)
  expect(writeSdp(parseSdp(HEAD))).toBe(HEAD)
})

test.each([
  ['v=0\no=x\nab=c', 'Incorrect Line #2 in SDP'],
  ['v=0\no=x\n\ns=-', 'Incorrect Line #2 in SDP'],
  ['v=0\no=x\nt=0 0', 'Type mismatch. Expected: s, got: t'],
  ['v=0\no=x\n', 'End reached'],
  [`${HEAD}m=audio nine RTP 0`, 'Not a number'],
])('%j is refused', (text, message) => {
  // A string given to toThrow need only occur in the message, so "Not a number" also matches the
  // longer text that ends with the value.
  expect(() => parseSdp(text)).toThrow(message)
})
