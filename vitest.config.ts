import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

// Tests may be slow on a busy machine. Only a test that hangs should reach these limits.
const PATIENCE_MS = 60_000
const shared = {
  globals: false,
  restoreMocks: true,
  unstubGlobals: true,
  testTimeout: PATIENCE_MS,
  hookTimeout: PATIENCE_MS,
  expect: { poll: { timeout: 10_000 } },
} as const

export default defineConfig({
  plugins: [react()],
  define: { __CATALOG_ADDRESSES__: { es: '/assets/es.json', 'pt-BR': '/assets/pt-BR.json' } },
  resolve: { tsconfigPaths: true },
  test: {
    reporters: ['minimal'],
    silent: 'passed-only',
    projects: [
      {
        extends: true,
        test: {
          ...shared,
          name: 'rules',
          // These tests use plain functions or start their own servers, so files can share a
          // process.
          isolate: false,
          setupFiles: ['src/lib/testing/leaveNoTraces.ts'],
          environment: 'node',
          include: ['{src,protocol,local-platform,desktop,scripts}/**/*.test.ts'],
        },
      },
      {
        extends: true,
        test: {
          ...shared,
          name: 'screens',
          isolate: false,
          environment: './src/lib/testing/processOfPages.ts',
          include: ['src/**/*.test.tsx'],
          server: { deps: { inline: [/@testing-library.user-event/] } },
          setupFiles: [
            'src/lib/testing/freshPage.ts',
            'src/lib/testing/leaveNoTraces.ts',
            'src/components/ui/testLayout.ts',
          ],
        },
      },
    ],
  },
})
