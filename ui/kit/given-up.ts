/**
 * Firefox never asks again for a part of the program that it could not fetch once, for as long as the page lives. Loads the page anew where
 * that is so and the connection is back; what is half written and which dialogs are open outlives that.
 */
export async function reloadIfGivenUp(error: unknown): Promise<boolean> {
  if (!/error loading dynamically imported module/.test(String(error))) return false
  const isReachable = await fetch(location.pathname, { cache: 'no-store' }).then(
    ({ ok }) => ok,
    () => false,
  )
  if (isReachable) location.reload()
  return isReachable
}
