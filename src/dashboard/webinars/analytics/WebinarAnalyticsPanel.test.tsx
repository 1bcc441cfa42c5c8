import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApiAnswer } from '@/lib/testing/fakeApi'
import { WebinarAnalyticsPanel } from './WebinarAnalyticsPanel'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

it.each([
  [[], false],
  [[100], false],
  [[100, 80], true],
])('draws a retention curve only of what was measured: %j', async (values, isDrawn) => {
  fakeApiAnswer({})
  render(
    <QueryClientProvider client={new QueryClient()}>
      <WebinarAnalyticsPanel
        webinarId="w"
        stats={{ retentionCurve: { values } }}
        isLoading={false}
        error={null}
      />
    </QueryClientProvider>,
  )
  await screen.findByText('Registrations by Source')
  expect(screen.queryByText('Audience Retention Curve') !== null).toBe(isDrawn)
})
