import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { createElement as h } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it, onTestFinished } from 'vitest'
import { scratchFolder } from './folders'
import { keepLines, keepPlainRoutes } from './purePieces'

const ROUTER = 'node_modules/react-router/dist/development'
const ICONS = 'node_modules/lucide-react/dist/esm/icons'

/** Loads a library's file as the build leaves it. */
async function importChanged<Module>(file: string, change: (code: string) => string): Promise<Module> {
  const code = readFileSync(file, 'utf8').replace(/^\/\/# sourceMappingURL.*$/m, '')
  const folder = scratchFolder(`changed-library-${process.pid}`)
  mkdirSync(folder, { recursive: true })
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const copy = join(folder, basename(file))
  writeFileSync(copy, change(code).replaceAll("from '../", `from '${resolve(dirname(file), '..')}/`))
  return (await import(copy)) as Module
}

it('keeps routes and links working, without what loads data by the route', async () => {
  const pieces = readFileSync(`${ROUTER}/index.mjs`, 'utf8')
  const [, file] = /\bMemoryRouter,[^}]*\} from "(.*)";/.exec(pieces) ?? []
  let left = ''
  const router = await importChanged<typeof import('react-router')>(
    join(ROUTER, String(file)),
    (code) => (left = keepPlainRoutes(code)),
  )
  expect(left).toContain('const dataRouterState = void 0')
  expect(left).not.toMatch(
    /ENABLE_DEV_WARNINGS = true|= class extends React|return shouldPrefetch|\.contextType =/,
  )
  const { Link, MemoryRouter, Route, Routes, useParams } = router
  const Room = () => h(Link, { to: '/exit' }, useParams().name)
  const routes = h(Route, { path: '/rooms' }, h(Route, { path: ':name', element: h(Room) }))
  const page = h(MemoryRouter, { initialEntries: ['/rooms/demo'] }, h(Routes, null, routes))
  expect(renderToStaticMarkup(page)).toMatch(/^<a href="\/exit".*>demo<\/a>$/)
})

it('removes everything but the lines from an icon', async () => {
  const icon = await importChanged<{ __iconData: object }>(`${ICONS}/file-pen-line.mjs`, keepLines)
  expect(icon.__iconData).toEqual({
    node: Array.from({ length: 4 }, () => ['path', { d: expect.any(String) }]),
  })
})
