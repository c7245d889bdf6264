interface Waiting {
  resolve(): void
  reject(error: Error): void
}

const waiting = new Map<string, Waiting[]>()

/** Resolves once the service has taken a message that was sent under this id, or its author has taken it back; rejects when it is refused. */
export const whenSent = (rid: string): Promise<void> =>
  new Promise((resolve, reject) => waiting.set(rid, [...(waiting.get(rid) ?? []), { resolve, reject }]))

export function settle(rid: string, isSent: boolean): boolean {
  const outcomes = waiting.get(rid) ?? []
  waiting.delete(rid)
  for (const outcome of outcomes) {
    if (isSent) outcome.resolve()
    else outcome.reject(new Error(`The message ${rid} was not sent`))
  }
  return outcomes.length > 0
}
