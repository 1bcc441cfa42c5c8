import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { getSubscriptionBudget } from '@/realtime/engine/subscriptions/budget'
import { MainStage } from './MainStage'

it("leaves nobody on a gallery's last page when that has gone and a newcomer opens it again", () => {
  const subscriptionBudget = { ...getSubscriptionBudget(), VISIBLE_VIDEO_MAX: 2 }
  const gallery = (...names: string[]) => (
    <MainStage
      layout="gallery"
      participants={names.map((name) => ({ id: name, rawUid: name, name, isCameraOn: false }))}
      subscriptionBudget={subscriptionBudget}
    />
  )
  const { rerender } = render(gallery('Ada', 'Ben', 'Cleo'))
  fireEvent.click(screen.getByRole('button', { name: 'Next page' }))
  expect(screen.queryByRole('group', { name: 'Ada' })).toBeNull()
  rerender(gallery('Ada', 'Ben'))
  rerender(gallery('Ada', 'Ben', 'Dora'))
  screen.getByRole('group', { name: 'Ada' })
  screen.getByText('1 / 2')
})
