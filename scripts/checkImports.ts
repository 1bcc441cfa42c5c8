/** Part of `npm run check`. Lists each import that breaks the rules in `imports/`. */
import { readdirSync, readFileSync } from 'node:fs'
import { findFaultyChains } from './imports/importChains'
import { judgeImport } from './imports/importRules'
import { readImports } from './imports/readImports'

/**
 * Windows lists paths with backslashes, so they are normalised before the rules compare them. The
 * recursive listing also returns folders, which drop out for want of a `.ts` or `.tsx` ending.
 */
const files = ['protocol', 'src', 'local-platform']
  .flatMap((root) =>
    readdirSync(root, { recursive: true, encoding: 'utf8' }).map(
      (file) => `${root}/${file.replaceAll('\\', '/')}`,
    ),
  )
  .filter((file) => /\.tsx?$/.test(file))

const sources = new Map(files.map((file) => [file, readFileSync(file, 'utf8')]))

const faultyImports = [...sources]
  .flatMap(([file, source]) => readImports(file, source))
  .flatMap((one) => {
    const fault = judgeImport(one)
    return fault ? [`${one.from} imports ${one.to}: ${fault}`] : []
  })

for (const fault of [...faultyImports, ...findFaultyChains(sources)]) {
  console.error(fault)
  // Setting the code instead of exiting lets the loop print the remaining faults first.
  process.exitCode = 1
}
