export { Api, applyOperations } from './api'
export type * from './operations'
export { type OperationKind, operationKinds } from './operations/kinds'
export type * from './types'
