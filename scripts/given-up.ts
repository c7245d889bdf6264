import type { Reporter, TestRunEndReason } from 'vitest/reporters'

/** Says by its exit code that the tests have given up after too many faults, which `test.mjs` waits for. */
export default class GivenUp implements Reporter {
  onTestRunEnd(_modules: unknown, _errors: unknown, reason: TestRunEndReason) {
    if (reason === 'interrupted') process.once('exit', () => (process.exitCode = 3))
  }
}
