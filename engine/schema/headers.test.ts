import { expect, test } from 'vitest'
import { ContentHeader, DocumentHeader, ServiceHeader, UpdateHeaderKey, ValueHeader } from '../../api/headers'
import type { Type } from './codec'
import { DocumentExUnion, MessageContentUnion, RawValueUnion, ServiceExUnion } from './structs'
import * as updates from './updates'

/** "USER_KICKED" → "UserKicked" */
const nameOf = (key: string) => key.toLowerCase().replace(/(?:^|_)(.)/g, (_, letter: string) => letter.toUpperCase())
const inUnion =
  <Value>({ form }: Type<Value>, around: (name: string) => string) =>
  (name: string) =>
    form?.is === 'union' ? form.member(around(name))?.header : undefined

test.each<[string, Readonly<Record<string, number>>, (name: string) => number | undefined]>([
  // One of them the interface has always called otherwise.
  [
    'updates',
    UpdateHeaderKey,
    (name) =>
      (updates as unknown as Record<string, { header: number } | undefined>)[name === 'BrandConfig' ? 'BrandConfigsChanged' : name]?.header,
  ],
  ['contents', ContentHeader, inUnion(MessageContentUnion, (name) => `${name}Message`)],
  ['messages of the service', ServiceHeader, inUnion(ServiceExUnion, (name) => `ServiceEx${name}`)],
  ['files', DocumentHeader, inUnion(DocumentExUnion, (name) => `DocumentEx${name}`)],
  ['values', ValueHeader, inUnion(RawValueUnion, (name) => `${name}Value`)],
])('the interface knows %s by the numbers of the wire', (_, headers, headerOf) => {
  expect(headers).toEqual(Object.fromEntries(Object.keys(headers).map((key) => [key, headerOf(nameOf(key))])))
})
