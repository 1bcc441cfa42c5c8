import { expect, it } from 'vitest'
import { startLiveTest } from '../startLiveTest'
import type { PageSettings, TestPage } from '../TestPage'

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

it('shows people who watch a meeting the messages from then on', async () => {
  await test.host().enter()
  const ada = await test.page('Ada').enter()
  await say(ada, 'My divorce')
  expect(await readsAsViewer('Vera', () => say(ada, 'Who is watching?'))).toEqual(['Who is watching?'])
})

it('ends with the talk of somebody who left it and still watches, and not for others', async () => {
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

it.each(['kick', 'ban'])('lets nobody watch in the browser of somebody who was put out (%s)', async (way) => {
  const hana = await test.host().enter()
  const door = { registrationDevice: 'browser of Mallory' }
  const mallory = await test.page('Mallory', { door }).enter()
  const admit = async (viewerSessionId: string) => {
    const own = { viewerSessionId, name: 'Vera', ...door }
    return {
      ...own,
      ...(await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: own })),
    }
  }
  const { body, ...own } = await admit('watching')
  const watching = await test.page('Vera').connect()
  const seat = { ...own, admissionToken: body.admissionToken }
  expect(await watching.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
  await hana.ask(`meeting-state:${way}`, { participantId: mallory.participantId })
  await say(hana, 'Now we are among ourselves')
  expect(await watching.all('meeting-state:chat-message-broadcast')).toEqual([])
  expect([(await admit('watching')).status, (await admit('again')).status]).toEqual([403, 403])
})

it('shows nothing of the main room to somebody in a breakout room until they are back', async () => {
  const hana = await test.host().enter()
  const show = (id: string) =>
    hana.ask('meeting-state:element-add', { element: { id, type: 'poll', data: {} } })
  const ada = await test.page('Ada').enter()
  const own = { viewerSessionId: ada.participantId, name: 'Ada', admissionGrant: ada.grant }
  const openViewer = async () => {
    const page = await test.page('Ada').connect()
    return { page, seat: await page.ask('meeting-state:viewer-join', own) }
  }
  const { page, seat } = await openViewer()
  expect(seat).toMatchObject({ ok: true })
  const participants = [{ odId: String(ada.uid) }]
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', participants }] })
  await hana.ask('breakout:open-rooms')
  await expect.poll(() => page.socket.connected).toBe(false)
  await show('meanwhile')
  expect((await openViewer()).seat).toEqual({ ok: false, reason: 'admission_unavailable' })
  expect(JSON.stringify(page.everHeard)).not.toContain('meanwhile')
  await hana.ask('breakout:close-rooms')
  expect((await openViewer()).seat).toMatchObject({ ok: true, viewerState: { polls: [{ id: 'meanwhile' }] } })
})

it('shows people who watch the people, effects, reactions and spotlights of the main room alone', async () => {
  const hana = await test.host().enter()
  const ada = await test.page('Ada').enter()
  const page = await test.page('Ada').connect()
  const seat = { viewerSessionId: ada.participantId, name: 'Ada', admissionGrant: ada.grant }
  await page.ask('meeting-state:viewer-join', seat)
  await hana.ask('meeting-state:effect', { effectId: 'confetti' })
  const gus = await test.page('Gus').enter()
  const { rooms } = await hana.ask('breakout:add-rooms', {
    rooms: [{ name: 'Red', participants: [{ odId: String(gus.uid) }] }],
  })
  await hana.ask('breakout:open-rooms')
  await gus.ask('meeting-state:reaction', { reaction: { emoji: '👍' } })
  await hana.ask('meeting-state:reaction', { reaction: { emoji: '👏' } })
  const heard = await page.all('meeting-state:reaction-broadcast')
  expect(heard.map(({ reaction }) => reaction)).toEqual([{ emoji: '🎉' }, { emoji: '👏' }])

  const spotlight = { participantId: gus.participantId, action: 'spotlight' }
  await hana.ask('breakout:host-joined-room', { roomId: rooms[0].roomId })
  expect(await hana.ask('meeting-state:spotlight', spotlight)).toMatchObject({ ok: true })
  const { viewerState } = await page.ask('meeting-state:viewer-join', seat)
  expect(viewerState.spotlight.spotlightedParticipants).toEqual([])
  expect(Object.keys(viewerState.people.participants)).toEqual([String(ada.uid)])
})

it('shows people who watch the drawings on a shared screen, but nothing that is written on a contract', async () => {
  const hana = await test.host().enter()
  const ada = await test.page('Ada').enter()
  const own = { viewerSessionId: ada.participantId, name: 'Ada', admissionGrant: ada.grant }
  const watch = async () => {
    const page = await test.page('Ada').connect()
    return { page, seat: await page.ask('meeting-state:viewer-join', own) }
  }
  const write = (id: string, shareId: string) =>
    hana.ask('meeting-state:annotation-start', { stroke: { id, tool: 'text', text: id }, shareId })
  const { page } = await watch()
  await write('Look here', 'screen')
  await write('5,000 at most', 'contract:g1')
  const heard = (await page.all('meeting-state:annotation-start')).map(({ stroke }) => stroke.text)
  expect(heard).toEqual(['Look here'])
  expect((await watch()).seat.surface.annotation).toEqual({ shareId: null, strokes: [] })
})

it('identifies people by the account with which they were let in, whatever sign-in their page sends', async () => {
  const { token } = (await test.host().enter()).settings
  const watch = async (settings: PageSettings, authToken = token) => {
    const page = await test.page('Hana', settings).connect()
    await page.askDoor()
    const own = { viewerSessionId: page.participantId, admissionGrant: page.grant, authToken }
    return page.ask('meeting-state:viewer-join', own)
  }
  // A guest's grant gets no rights from a sign-in that the page adds. Otherwise a co-host who was
  // let go would keep them, because the seat names no account.
  expect(await watch({})).toMatchObject({ ok: true, canModerateChat: false })
  expect(await watch({ token })).toMatchObject({ ok: true, canModerateChat: true })
  expect(await watch({ token }, '')).toMatchObject({ ok: true, canModerateChat: true })
})

it('makes a colleague who watched by their account wait like any guest when they come back without it', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  const token = await test.platform.signIn('ada@example.com')
  const watch = async (account: { token?: string }) => {
    const body = { viewerSessionId: 'ada', name: 'Ada', registrationDevice: 'hers' }
    return (await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { ...account, body })).status
  }
  expect(await watch({ token })).toBe(200)
  await test.platform.call('POST', '/api/auth/logout', { token, body: {} })
  expect(await watch({})).toBe(403)
})
