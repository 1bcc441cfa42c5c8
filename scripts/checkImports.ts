/** Part of `npm run check`: names each import that goes against the directions of `imports/importRules.ts`. */
import { readdirSync, readFileSync } from 'node:fs'
import { judgeImport } from './imports/importRules'
import { readImports } from './imports/readImports'

const files = ['protocol', 'src', 'local-platform']
  .flatMap((root) =>
    readdirSync(root, { recursive: true, encoding: 'utf8' }).map(
      (file) => `${root}/${file.replaceAll('\\', '/')}`,
    ),
  )
  .filter((file) => /\.tsx?$/.test(file))

for (const one of files.flatMap((file) => readImports(file, readFileSync(file, 'utf8')))) {
  const fault = judgeImport(one)
  if (!fault) continue
  console.error(`${one.from} imports ${one.to}: ${fault}`)
  process.exitCode = 1
}
