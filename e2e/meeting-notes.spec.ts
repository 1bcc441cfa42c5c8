/*
 * Opens the notes page as a signed-in host and checks what it shows, saves and deletes. The first
 * test works on the seeded recaps, while the other two answer the page's requests themselves, to
 * feed it hostile diagrams or no notes at all. Those routes and listeners are set before the page
 * opens, so its first requests meet them.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test("a host reads Oxa's recap, asks her about the meeting, and deletes its transcript", async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.opens('/MeetingNotes')
  const recaps = hana.page.getByRole('region', { name: 'Recaps from Oxa' })
  await recaps.getByRole('button', { name: /Spring launch/ }).click()
  await hana.reads('1 of 3 action items done')
  await hana.reads('Invite a customer on stage')

  await hana.presses('Meeting Notes')
  await hana.presses('Spring launch review')
  await hana.presses('What should we cover next time?')
  await hana.reads('Still open')
  await hana.page.keyboard.press('Escape')

  await hana.presses('Delete transcript')
  // Searched within the dialog, since the button that opened it has the same caption.
  await hana.page.getByRole('alertdialog').getByRole('button', { name: 'Delete transcript' }).click()
  await hana.reads('Total Meetings')
  await expect(hana.button('Spring launch review')).toHaveCount(0)
})

test('every kind of diagram is drawn and saved, and no label can steer the renderer', async ({ person }) => {
  // The label carries a setting that would allow HTML and an image that would call a foreign host.
  // It is used on a node, an edge and a message, so each place where text enters a diagram is
  // tried.
  const label = `%%{init: {'htmlLabels': true}}%% <img src='https://spy.example/x.png'> Launch`
  const graph = {
    nodes: [
      { id: 'a', label },
      { id: 'b', label: 'Second', parent: 'a' },
    ],
    edges: [{ from: 'a', to: 'b', label }],
    messages: [{ from: label, to: 'Second', text: label }],
  }
  const kinds = ['flowchart', 'state', 'mindmap', 'sequence']
  // One graph holds nodes, edges and messages together, so the same data serves all four kinds.
  // Each kind is also its own id and title, which is how the loop below finds the button and the
  // image.
  const diagrams = kinds.map((kind) => ({ ...graph, id: kind, kind, title: kind }))
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  const spied: string[] = []
  // Listens before the page opens and notes matching requests alone. The list is compared with an
  // empty one after every kind was drawn and one was saved.
  page.on('request', (request) => request.url().includes('spy.example') && spied.push(request.url()))
  await page.route('**/oxa/sessions/one', (route) =>
    route.fulfill({ json: { data: { id: 'one', roomName: 'Review', workspace: { diagrams } } } }),
  )

  await hana.opens('/MeetingNotes?oxa=one')
  for (const kind of kinds) {
    await hana.presses(kind)
    await expect(page.getByRole('img', { name: kind })).toContainText('Second')
  }
  // The wait for the download begins before the press, so that the event cannot come too early.
  const saving = page.waitForEvent('download')
  await hana.presses('Download as SVG')
  // The file must begin with the svg tag, and the background must stand inside that first tag,
  // because the pattern cannot pass a closing bracket.
  expect(await readFile(await (await saving).path(), 'utf8')).toMatch(/^<svg[^>]*background-color:#0b0618/)
  expect(spied).toEqual([])
})

test('a host without notes starts a meeting from there, and going back starts no second one', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  // One body answers both addresses, so it carries an empty list under either name.
  await hana.page.route(/\/(recording\/user\/list|oxa\/recaps)/, (route) =>
    route.fulfill({ json: { success: true, recordings: [], data: [] } }),
  )
  await hana.opens('/MeetingNotes')
  await hana.follows('Start a meeting')
  await expect(hana.field('Your name')).toBeVisible()
  await hana.page.goBack()
  // The address must end in Dashboard. A return to an address that starts a meeting would fail
  // here.
  await expect(hana.page).toHaveURL(/\/Dashboard$/)
})
