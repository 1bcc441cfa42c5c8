import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

// A busy machine is no fault of the code: only what hangs runs into these limits.
const PATIENCE_MS = 30_000
const shared = {
  globals: false,
  // A fresh process for each file would cost far more than its tests: what a file leaves behind is cleared instead.
  isolate: false,
  restoreMocks: true,
  unstubGlobals: true,
  testTimeout: PATIENCE_MS,
  hookTimeout: PATIENCE_MS,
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
          environment: 'happy-dom',
          include: ['src/**/*.test.tsx'],
          setupFiles: [
            // The last one clears up first.
            'src/lib/testing/clearPage.ts',
            'src/lib/testing/leaveNoTraces.ts',
            'src/components/ui/testLayout.ts',
          ],
        },
      },
    ],
  },
})
