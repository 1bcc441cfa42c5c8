/*
 * Runs the checks, the unit tests and the browser tests one after another as npm scripts. Both
 * test runs leave a JSON report in a scratch folder, from which the summary takes its counts. The
 * exit code depends on how the scripts ended, not on those counts.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { scratchFolder } from './folders'

/** `npm test` runs the checks and then all tests. Its last line shows how many. */
const results = scratchFolder('test-counts')
const unitFile = join(results, 'unit.json')
const browserFile = join(results, 'browser.json')

function runScript(name: string, args: string[] = [], environment = {}): Promise<boolean> {
  const child = spawn('npm', ['run', '--silent', name, '--', ...args], {
    stdio: 'inherit',
    env: { ...process.env, ...environment },
    shell: process.platform === 'win32',
  })
  // A script that was killed by a signal has the code null and counts as failed.
  return new Promise((done) => child.once('exit', (code) => done(code === 0)))
}

/** The file is missing if this half of the tests didn't finish. */
const readCounts = (file: string): Record<string, number> | null =>
  existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : null

function describe(kind: string, passed = 0, failed = 0): string {
  const count = (tests: number) => tests.toLocaleString('en-US')
  return `${kind}: ${count(passed)} passed, ${failed === 0 ? 'none' : count(failed)} failed`
}

function describeUnitTests(): string {
  const counts = readCounts(unitFile)
  return counts
    ? describe('Unit tests', counts.numPassedTests, counts.numFailedTests)
    : 'Unit tests: broken off'
}

function describeBrowserTests(): string {
  const report = readCounts(browserFile) as { stats?: Record<string, number> } | null
  if (!report?.stats) return 'Browser tests: broken off'
  // Flaky tests passed in the end, so 40 expected and 2 flaky ones give 42 passed, with the 2
  // named separately.
  const { expected = 0, flaky = 0, unexpected } = report.stats
  const again = flaky > 0 ? `, ${flaky} at the second try` : ''
  return describe('Browser tests', expected + flaky, unexpected) + again
}

// A report left from an earlier run would pass for this one's if a half breaks off.
rmSync(results, { recursive: true, force: true })
mkdirSync(results, { recursive: true })
if (!(await runScript('check'))) process.exit(1)
const reporters = ['--reporter=minimal', '--reporter=json', `--outputFile.json=${unitFile}`]
const isUnitSound = await runScript('test:unit', reporters)
/**
 * This also runs after failed unit tests, so that the summary covers both halves.
 */
const isBrowserSound = await runScript('test:browser', ['--reporter=dot,json'], {
  PLAYWRIGHT_JSON_OUTPUT_FILE: browserFile,
})
console.log(`\n${describeUnitTests()}. ${describeBrowserTests()}.`)
process.exit(isUnitSound && isBrowserSound ? 0 : 1)
