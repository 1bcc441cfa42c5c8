/*
 * Tries the import rules on tiny invented sources, each paired with the path it pretends to have;
 * nothing is read from the disk, and the path alone decides which folder's rules apply. The first
 * two tables send one import through `readImports` and `judgeImport`, once for refusals and once
 * for permissions. The last table builds a small project in memory and lets `findFaultyChains`
 * walk from file to file, because some faults only show at the end of a chain.
 */
import { expect, it } from 'vitest'
import { findFaultyChains } from './importChains'
import { judgeImport } from './importRules'
import { readImports } from './readImports'

/**
 * Gives one entry per import that was recognized: a message or null. An import that `readImports`
 * overlooks therefore leaves an empty list, which fails both tables below.
 */
const faultsOf = (file: string, source: string) => readImports(file, source).map(judgeImport)

// Relative paths are resolved before they are judged: from `src/lib/api/a.ts`,
// `../../components/ui/Button` becomes `src/components/ui/Button`, which is layer 2 and so above
// `src/lib` at layer 1.
it.each([
  ['protocol/roles.ts', "import { wait } from '@/lib/async/wait'"],
  ['protocol/roles.ts', "import { clsx } from 'clsx'"],
  ['src/lib/api/a.ts', "import { Button } from '../../components/ui/Button'"],
  ['src/lib/api/a.ts', "const load = () => import('@/components/ui/Button')"],
  ['src/components/a.tsx', "import {\n  useMeetingState,\n} from '@/realtime/room/useMeetingState'"],
  ['src/realtime/a.ts', "import type { Tile } from '@/stage/tile/Tile'"],
  ['src/entry/a.ts', "export { ChatPanel } from '@/audience/chat/ChatPanel'"],
  ['src/console/a.ts', "import { PAGES } from '../pages.config'"],
  ['src/auth/a.ts', "import '@/app/startUp'"],
  ['src/auth/a.ts', "import { exchange } from '@/lib/api/exchange'"],
  ['src/auth/a.ts', "const load = () => import('@/app/startUp')"],
  ['src/realtime/a.ts', "const load = () => import('@/studio/StudioPage')"],
  ...['stage', 'elements', 'assistant', 'attendee', 'compositor'].map((folder) => [
    `src/${folder}/a.ts`,
    "const load = () => import('@/studio/StudioPage')",
  ]),
  ['src/stage/rules/a.ts', "import { Button } from '@/components/ui/Button'"],
  ['src/stage/rules/a.ts', "import { useState } from 'react'"],
  ['src/studio/a.tsx', "import { Dialog } from 'radix-ui'"],
  ['src/realtime/engine/a.ts', "const load = () => import('agora-rtc-sdk-ng')"],
  ['src/studio/a.ts', "import { readFileSync } from 'node:fs'"],
  ['src/lib/a.ts', 'import { Button } from "@/components/ui/Button"'],
  ['src/lib/a.ts', "import { Button } from '@/lib/../components/ui/Button'"],
  ['src/lib/a.ts', "import {\n  Button, // the kit's\n} from '@/components/ui/Button'"],
  ['src/stage/a.ts', 'const load = (name) => import(`../studio/${name}.tsx`)'],
  ['src/studio/a.ts', "import { createHash } from 'crypto'"],
  ['src/studio/a.ts', "import { FAMILIES } from '../../local-platform/families'"],
  ['local-platform/live/a.ts', "import { RoomClient } from '@/realtime/room/client/RoomClient'"],
])('%s may not say %s', (file, source) => {
  // The wording isn't compared, so a row still passes when another rule than the intended one
  // refuses it.
  expect(faultsOf(file, source)).toEqual([expect.any(String)])
})

// Most of these would break the layer order without an exception: `src/stage/rules` lies above
// `src/components` but is a leaf folder, and the lazy import leads to a feature, not to a page.
it.each([
  ['src/studio/a.tsx', "import { MainStage } from '@/stage/main/MainStage'"],
  ['src/components/a.tsx', "import { layouts } from '@/stage/rules/layouts'"],
  ['src/components/a.tsx', "const Gate = lazyPage(() => import('@/auth/second-factor/MfaEnrollmentGate'))"],
  ['src/components/ui/a.tsx', "import { Dialog } from 'radix-ui'"],
  ['src/console/a.tsx', "import guide from '../../docs/api.md?raw'"],
  ['local-platform/live/a.ts', "import { laser } from '@/realtime/room/records/stage/laserPointer'"],
])('%s may say %s', (file, source) => {
  expect(faultsOf(file, source)).toEqual([null])
})

// The number is how many chains are faulty. The type import counts 0 because it is not followed
// and its comment is removed before the search for page globals; the test file counts 0 because
// chains don't start at tests.
it.each([
  ['local-platform/a.ts', "import { useState } from 'react'", 1],
  ['local-platform/a.ts', 'export const here = () => window.location.href', 1],
  ['local-platform/a.ts', "export const ask = () => fetch('/api')", 1],
  ['local-platform/a.ts', "import type { ReactNode } from 'react' // as in window.name", 0],
  ['local-platform/a.test.ts', "import { useState } from 'react'", 0],
  ['src/audience/a.ts', "import '@/studio/StudioPage'", 1],
  ['src/console/a.ts', "import '@/studio/StudioPage'", 0],
])('follows %s through a helper to a file that says %s', (first, last, faults) => {
  // The Studio page needs an entry, even an empty one, because a chain only continues to files
  // that are in the map.
  const sources = new Map([
    [first, "import { near } from '@/lib/near'"],
    ['src/lib/near.ts', "export { near } from './far'"],
    ['src/lib/far.ts', last],
    ['src/studio/StudioPage.tsx', ''],
  ])
  expect(findFaultyChains(sources)).toHaveLength(faults)
})
