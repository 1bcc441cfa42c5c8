/*
 * Drives the contract editor and the sending flow in a browser, from placing fields on a PDF to
 * the host's final signature. Each test signs a host in first, then either starts a contract from
 * a sample PDF or stores a template with saveTestTemplate and sends from that. Faults are set
 * right before the press whose request they should hit, because each of them works only once. What
 * the page shows is the main evidence; the first test also asks the API which templates were
 * really stored.
 */
import { makeSampleContract } from '../local-platform/contracts/samples/sampleContract'
import { saveTestTemplate, signByTestLink } from '../local-platform/contracts/testing/sendTestContract'
import type { ContractPage, ContractTemplateRow } from '../protocol/contracts/records'
import { linkIn, readMessage } from './support/outbox'
import { expect, test } from './support/test'

/**
 * Describes a fault that cuts off the answer to a POST under /contracts-v1, so the page can't
 * learn from the answer what became of its request. With `times: 1` the next attempt gets its
 * answer. The path may hold `*` in place of an id.
 */
const loseAnswerOf = (path: string) =>
  ({ on: `POST /contracts-v1${path}`, loseAnswer: 'cut', times: 1 }) as const

test('a host places fields by mouse and keyboard, and saves one template although an answer is lost', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  await hana.startsContract('Studio lease', (await makeSampleContract([])).pdf)
  await hana.presses('Add fields on page 2')
  await hana.presses('Signature')
  // Places on a page are given as fractions from its left and top, while the editor shows percent:
  // a click at 0.2 reads as about 20. With 0 digits, toBeCloseTo accepts a difference below 0.5.
  await hana.clicksOnPage(2, 0.2, 0.4)
  const percent = async (key: string) => Number(await hana.field(`Field ${key} percent`).inputValue())
  expect(await percent('x')).toBeCloseTo(20, 0)

  const field = hana.button('Signature, Host, page 2')
  await field.hover()
  const { x = 0, y = 0, width = 0, height = 0 } = (await field.boundingBox()) ?? {}
  await page.mouse.down()
  // The hover left the pointer in the middle of the field. Ending at 1.5 widths from its old left
  // edge moves it right by one whole width, so going from 20 to 48 means a field about 28 percent
  // wide.
  await page.mouse.move(x + width * 1.5, y + height / 2, { steps: 4 })
  await page.mouse.up()
  expect(await percent('x')).toBeCloseTo(48, 0)
  await page.keyboard.press('Delete')
  // The deleted field had the focus. It has to pass to the editor, or the undo keys that follow
  // would go nowhere.
  await expect(page.getByRole('region', { name: 'Contract editor' })).toBeFocused()
  // The first undo brings the field back, the second takes back the drag. So x is 20 again, and
  // one Shift+ArrowRight makes it 22; with a single undo it would be near 50.
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await field.press('Enter')
  await page.keyboard.press('Shift+ArrowRight')
  expect(await percent('x')).toBeCloseTo(22, 0)

  await page.getByRole('list', { name: 'Steps' }).getByRole('button', { name: 'Settings' }).click()
  await hana.presses('Save template')
  // Saving without a field for the Signer offers this button instead. Pressing it picks the kind
  // and the role, so the next click on the page already places the field.
  await hana.presses('Add a required Signature field for Signer.')
  await hana.clicksOnPage(2, 0.6, 0.4)
  await hana.presses('Continue')
  await hana.presses('Continue')
  await platform.fault({ on: 'POST /contracts-v1/templates', status: 503, times: 1 })
  await hana.presses('Save template')
  await hana.reads('Could not save the template. Try again.')
  // The browser sends a request again by itself when its connection breaks.
  await platform.fault(loseAnswerOf('/templates'))
  await hana.presses('Save template')
  await expect(page.getByRole('status').filter({ hasText: /^\s*Saved$/ })).toBeVisible()
  const listed = await platform.call<ContractPage<ContractTemplateRow>>(
    'GET',
    '/api/contracts-v1/templates',
    undefined,
    hana.token,
  )
  // For arrays, toMatchObject compares the length, too: a second template, stored by a repeated
  // request, would fail here.
  expect(listed.items).toMatchObject([{ title: 'Studio lease' }])
})

test('a contract goes to two signers and is signed in order, the host last, while answers are lost', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  await saveTestTemplate(
    { origin: platform.origin, token: (await platform.signIn()).token },
    {
      roles: [
        { name: 'Tenant', kind: 'signer' },
        { name: 'Guarantor', kind: 'signer' },
        { name: 'Host', kind: 'host' },
      ],
      settings: { sequential: true },
    },
  )
  // The order matters: the template is sequential, so Ada signs as the first role and Ben as the
  // second, before the host.
  const signers = [
    { name: 'Ada', email: 'ada@client.example' },
    { name: 'Ben', email: 'ben@client.example' },
  ]
  await hana.opens('/Dashboard?tab=signed-contracts')
  await hana.presses('Send')
  await hana.field(/One shared copy/).check()
  await hana.presses('Continue')
  for (const { name, email } of signers) await hana.addsSigner(name, email)
  await hana.presses('Continue')
  await hana.presses('Continue')
  await platform.fault(loseAnswerOf('/email-drafts/*/send'))
  await hana.presses('Send contract')
  await hana.reads('Shared copy sent.')

  for (const signer of signers) {
    // The signers need no browser page: their links come from their messages. The loop waits for
    // each signature before it looks for the next message, as signing both at once would break the
    // order of the contract.
    const link = linkIn(await readMessage(platform, signer.email), '/contracts/v1/sign/')
    const { pathname, hash } = new URL(link)
    await signByTestLink(platform.origin, {
      ...signer,
      link,
      roleId: '',
      copyId: pathname.slice(-24),
      token: hash.slice(1),
    })
  }
  // Both signatures were made outside this page, so it is loaded again before the host takes her
  // turn.
  await hana.page.reload()
  await hana.presses('Sign as host')
  await hana.fills('Type your signature', 'Hana Host')
  await hana.field(/agree to sign electronically/).check()
  await platform.fault(loseAnswerOf('/copies/*/host-sign/commands'))
  await hana.presses('Sign')
  await expect(hana.page.getByRole('table').getByText('Completed', { exact: true })).toBeVisible()
})

test('a contract that is not saved is given up only by who says so, whichever way they leave', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.startsContract('Studio lease', (await makeSampleContract([])).pdf)
  await hana.presses('Add fields on page 2')
  await hana.presses('Signature')
  await hana.clicksOnPage(2, 0.2, 0.4)
  // The same kind for the next role: the second press doesn't stop placing.
  await hana.page.getByRole('group', { name: 'Assign new fields to' }).getByText('Signer').click()
  await hana.presses('Signature')
  await hana.clicksOnPage(2, 0.6, 0.4)
  await expect(hana.button('Signature, Signer, page 2')).toBeVisible()
  // "Keep editing" must leave the fields and the address as they were, so every round starts from
  // the same unsaved contract.
  for (const way of ['Rooms', 'Orders', 'Log out', 'Close editor']) {
    await hana.presses(way)
    await hana.reads('Discard your changes?')
    await hana.presses('Keep editing')
    await expect(hana.button('Signature, Host, page 2')).toBeVisible()
    await expect(hana.page).toHaveURL(/tab=signed-contracts/)
  }
  await hana.presses('Rooms')
  await hana.presses('Discard changes')
  await expect(hana.page).toHaveURL(/tab=rooms/)
})

test('Back out of a send keeps it as a draft for who wants that', async ({ person, platform }) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  await saveTestTemplate(
    { origin: platform.origin, token: (await platform.signIn()).token },
    { roles: [{ name: 'Tenant', kind: 'signer' }] },
  )
  // Starting on another tab gives the history an entry to go back to. Its address, tab=monetize,
  // later shows that the step back was completed.
  await hana.opens('/Dashboard?tab=monetize')
  await hana.presses('Contracts')
  await hana.presses('Send')
  await hana.presses('Continue')
  await hana.addsSigner('Ada', 'ada@client.example')
  // Going back only raises the question at first: the address still names the contracts tab until
  // the draft is saved.
  await page.evaluate(() => history.back())
  await hana.reads('Leave without sending?')
  await expect(page).toHaveURL(/tab=signed-contracts/)
  await page.getByRole('dialog').getByRole('button', { name: 'Save draft' }).click()
  await expect(page).toHaveURL(/tab=monetize/)
})
