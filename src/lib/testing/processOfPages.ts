import type { Environment } from 'vitest/runtime'

/** The process that screen tests share starts without a page: `freshPage` opens one per file. */
export default {
  name: 'process-of-pages',
  viteEnvironment: 'client',
  setup: () => ({ teardown: () => undefined }),
} satisfies Environment
