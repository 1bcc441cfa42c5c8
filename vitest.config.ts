import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

// A busy machine is no fault of the code: only what hangs runs into these limits.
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
          // Plain functions and servers of their own need no fresh process for each file.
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
