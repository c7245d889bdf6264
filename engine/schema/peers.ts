import { of, rpc, str } from './codec'
import { RawValueUnion } from './structs'

export const RawRequest = rpc(2569, 'RawRequest', { service: str(1), method: str(2), params: of(3, RawValueUnion).opt }, 2570, {
  result: of(1, RawValueUnion).as('hidden'),
})
