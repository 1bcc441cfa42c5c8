import { expect, it } from 'vitest'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()

const say = (page: TestPage, message: string) =>
  page.ask('meeting-state:chat-message', { message: { id: message, message } })

/** What somebody reads who opens the room's Viewer, while others go on talking. */
async function readsAsViewer(name: string, meanwhile?: () => Promise<unknown>) {
  const own = { viewerSessionId: name, name, registrationDevice: name }
  const { body } = await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: own })
  const viewer = await test.page(name).connect()
  await viewer.ask('meeting-state:viewer-join', { ...own, admissionToken: body.admissionToken })
  const { messages } = await viewer.next('meeting-state:chat-history-sync')
  await meanwhile?.()
  const heard = (await viewer.all('meeting-state:chat-message-broadcast')).map(({ message }) => message)
  return [...messages, ...heard].map(({ message }: { message: string }) => message)
}

it('tells those who watch a meeting what is written from then on', async () => {
  await test.host().enter()
  const ada = await test.page('Ada').enter()
  await say(ada, 'My divorce')
  expect(await readsAsViewer('Vera', () => say(ada, 'Who is watching?'))).toEqual(['Who is watching?'])
})

it('ends with the talk of whoever watches on after they have left it, and not for others', async () => {
  const hana = await test.host().enter()
  const ada = await test.page('Ada', { door: { registrationDevice: 'browser of Ada' } }).enter()
  await readsAsViewer('Vera')
  const own = { viewerSessionId: ada.participantId, name: 'Ada', admissionGrant: ada.grant }
  const watching = await test.page('Ada').connect()
  expect(await watching.ask('meeting-state:viewer-join', own)).toMatchObject({ ok: true })
  await ada.closeTab()
  await hana.next('meeting-state:participant-connection')
  await test.moveClock(10_000)

  const bea = await test.page('Bea').enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  await watching.next('meeting-state:ended')
  await say(bea, 'My debts')
  expect(await watching.all('meeting-state:chat-message-broadcast')).toEqual([])
  expect(await watching.ask('meeting-state:viewer-join', own)).toMatchObject({ reason: 'door_changed' })
  const { body } = await test.platform.call('GET', '/api/webinar-viewer/demo/viewers', {
    token: hana.settings.token,
  })
  expect(body.viewers).toMatchObject([{ name: 'Vera' }])
})
