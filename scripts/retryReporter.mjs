/** A reporter for Vitest. Lists the tests that first failed and then passed in a retry, each with its first error. */
export default class {
  onTestRunEnd(modules) {
    const passedTests = modules.flatMap(({ children }) => [...children.allTests('passed')])
    for (const test of passedTests.filter((passedTest) => passedTest.diagnostic().flaky)) {
      const [{ message, stacks }] = test.result().errors
      const [firstLine] = message.split('\n')
      const lineNumbers = stacks?.map(({ line }) => line).join(', ')
      console.log(
        `Passed only in a retry: ${test.module.relativeModuleId} > ${test.fullName}\n  ${firstLine} (at line ${lineNumbers})`,
      )
    }
  }
}
