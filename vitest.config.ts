import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

const shared = { globals: false, restoreMocks: true, unstubGlobals: true } as const

export default defineConfig({
  plugins: [react()],
  resolve: { tsconfigPaths: true },
  test: {
    projects: [
      {
        extends: true,
        test: {
          ...shared,
          name: 'rules',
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
          setupFiles: ['src/components/ui/testLayout.ts'],
        },
      },
    ],
  },
})
