/** A reporter for Vitest: names the tests that passed only with a retry, and what had gone wrong. */
export default class {
  onTestRunEnd(files) {
    const passed = files.flatMap(({ children }) => [...children.allTests('passed')])
    for (const test of passed.filter((each) => each.diagnostic().flaky)) {
      const [{ message, stacks }] = test.result().errors
      const [reason] = message.split('\n')
      const lines = stacks?.map(({ line }) => line).join(', ')
      console.log(
        `Passed only with a retry: ${test.module.relativeModuleId} > ${test.fullName}\n  ${reason} (${lines})`,
      )
    }
  }
}
