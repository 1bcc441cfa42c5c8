/*
 * Runs a live platform and checks when the files of a chat disappear: after a message is deleted,
 * the chat cleared, the session ended or the platform restarted. Hosts and guests send pictures
 * through the helpers, which hand back the picture's address. A file may vanish some time after
 * the answer, so the tests wait for one that must go before the last check of those that must
 * stay.
 */
import { expect, it, vi } from 'vitest'
import { openDatabase } from '../../ground/storage/database'
import { FILES } from '../../services/files/fileStore'
import { LEADS } from '../../workspace/leads/leads'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()

async function upload(page: TestPage): Promise<string> {
  const body = new FormData()
  body.append('file', new Blob(['GIF89a']), 'picture.gif')
  const headers = { 'X-Halvo-Admission': page.grant ?? '' }
  return (await test.platform.call('POST', '/api/upload/chat', { body, headers })).body.url
}

/**
 * The picture's address is also the message's id, so one string serves to delete the message and
 * to look up the file.
 */
async function send(page: TestPage): Promise<string> {
  const image = await upload(page)
  const message = { id: image, message: '', image }
  expect(await page.ask('meeting-state:chat-message', { message })).toMatchObject({ ok: true })
  return image
}

async function sendAndDelete(page: TestPage): Promise<string> {
  const address = await send(page)
  await page.ask('meeting-state:message-delete', { messageId: address })
  return address
}

const isThere = async (address: string) =>
  (await test.platform.call('GET', new URL(address).pathname)).status === 200
/**
 * Asks again until the file no longer answers with 200, and fails after five seconds.
 */
const isGone = (address: string) => vi.waitUntil(async () => !(await isThere(address)), { timeout: 5_000 })

it('deletes the files of a chat with its session, but none that the host shows elsewhere', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  // The second picture is uploaded but never sent, and must still go with the session. The third
  // survives through the host's record.
  const [sent, unsent, logo] = [await send(gus), await upload(gus), await send(gus)]
  const { token } = hana.settings
  const body = { type: 'image', name: 'Logo', data: { url: logo } }
  await test.platform.call('POST', '/api/entities/element', { token, body })
  expect([await isThere(sent), await isThere(unsent)]).toEqual([true, true])
  await hana.ask('meeting-state:end')
  await isGone(sent)
  await isGone(unsent)
  const next = await send(await test.host().enter())
  expect([await isThere(logo), await isThere(next)]).toEqual([true, true])
})

it('lets nobody take a file from the host’s records by deleting the message in which it was sent', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  // The first has no record, the second loses its message while a record shows it, and the third
  // is sent again in the next session.
  const [mistake, logo, chart] = [await send(gus), await send(gus), await send(gus)]
  const { token } = hana.settings
  const show = (url: string) => {
    const body = { type: 'image', name: 'Picture', data: { url } }
    return test.platform.call('POST', '/api/entities/element', { token, body })
  }
  for (const address of [logo, chart]) await show(address)
  for (const messageId of [mistake, logo]) await gus.ask('meeting-state:message-delete', { messageId })
  await isGone(mistake)
  await hana.ask('meeting-state:end')
  const next = await test.host().enter()
  const back = await test.page('Gus', { participantId: gus.participantId }).enter()
  // This sends the old address again instead of a new upload. Deleting the message must spare the
  // file, which the host's record still shows.
  const message = { id: 'again', message: '', image: chart }
  expect(await back.ask('meeting-state:chat-message', { message })).toMatchObject({ ok: true })
  await back.ask('meeting-state:message-delete', { messageId: 'again' })
  // Waiting for a file deleted later gives a wrong removal of the other two time to show.
  await isGone(await sendAndDelete(next))
  expect([await isThere(logo), await isThere(chart)]).toEqual([true, true])
})

it('deletes the files of a chat that a host clears', async () => {
  const hana = await test.host().enter()
  const [sent, unsent] = [await send(hana), await upload(hana)]
  await hana.ask('meeting-state:chat-clear')
  await isGone(sent)
  // Clearing collects files from the messages, so one that no message holds stays.
  expect(await isThere(unsent)).toBe(true)
})

it('keeps nobody waiting while a host with many records clears a chat full of files', async () => {
  const hana = await test.host().enter()
  const sent: string[] = []
  while (sent.length < 30) sent.push(await send(hana))
  const { records } = test.platform
  const { ownerId } = records.of(ROOMS).find({ roomPermalink: 'demo' })!
  // Each note has 9,600 characters before the address, about 48 million over 5,000 records, and
  // names the first picture, which must therefore stay.
  const note = `${'Words and more. '.repeat(600)} See ${sent[0]}.`
  const addresses = Array.from({ length: 50_000 }, (_, index) => `/api/files/${index}`).join(' ')
  records.transaction(() => {
    for (let count = 0; count < 5; count += 1) records.of(LEADS).create({ ownerId, note: addresses } as never)
    for (let count = 0; count < 5_000; count += 1) records.of(LEADS).create({ ownerId, note } as never)
  })
  // Measures computing, not waiting: microseconds divided by 1000, so less than 400 ms of user
  // time until the answer.
  const before = process.cpuUsage()
  await hana.ask('meeting-state:chat-clear')
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(400)
  await isGone(sent[1]!)
  expect(await isThere(sent[0]!)).toBe(true)
})

it('deletes what earlier versions have left, but nothing of a session that goes on', async () => {
  const hana = await test.host().enter()
  const [left, sent] = [await send(hana), await send(hana)]
  const { records } = test.platform
  const { id: chatRoomId } = records.of(ROOMS).find({ roomPermalink: 'lobby' })!
  const change = (address: string, changes: object) => {
    const { id } = records.of(FILES).find({ key: address.slice(address.lastIndexOf('/') + 1) })!
    records.of(FILES).update(id, { isInChat: undefined, ...changes })
  }
  // One file moves to a room that nobody enters here, while the other keeps the room whose session
  // goes on.
  change(left, { chatRoomId })
  change(sent, {})
  const database = openDatabase(test.platform.dataFolder)
  database.exec("DELETE FROM facts WHERE name = 'earlier-chat-files'")
  database.close()
  await test.platform.restart()
  await isGone(left)
  expect(await isThere(sent)).toBe(true)
  await hana.connect()
  await hana.join()
  await hana.ask('meeting-state:end')
  await isGone(sent)
})
