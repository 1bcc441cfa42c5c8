import { expect, it } from 'vitest'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()

const say = (page: TestPage, message: string) =>
  page.ask('meeting-state:chat-message', { message: { id: message, message } })

/** What somebody reads who opens the room's Viewer. */
async function readsAsViewer(name: string) {
  const own = { viewerSessionId: name, name, registrationDevice: name }
  const { body } = await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: own })
  const viewer = await test.page(name).connect()
  await viewer.ask('meeting-state:viewer-join', { ...own, admissionToken: body.admissionToken })
  const { messages } = await viewer.next('meeting-state:chat-history-sync')
  return messages.map(({ message }: { message: string }) => message)
}

it('tells those who watch a meeting nothing of guests who have left before', async () => {
  await test.host().enter()
  const ada = await test.page('Ada').enter()
  await say(ada, 'My divorce')
  expect(await readsAsViewer('Vera')).toEqual(['My divorce'])
  await ada.ask('meeting-state:leave', { leftOnPurpose: true })
  expect(await readsAsViewer('Bea')).toEqual([])
  await say(await test.page('Cem').enter(), 'My debts')
  expect(await readsAsViewer('Dan')).toEqual(['My debts'])
})
