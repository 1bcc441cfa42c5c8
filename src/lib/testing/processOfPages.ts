import type { Environment } from 'vitest/runtime'

/** The process that screen tests share brings no page along: `freshPage` opens one for each file. */
export default {
  name: 'process-of-pages',
  viteEnvironment: 'client',
  setup: () => ({ teardown: () => undefined }),
} satisfies Environment
