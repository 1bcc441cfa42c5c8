import { saveTestTemplate } from '../local-platform/contracts/testing/sendTestContract'
import { test } from './support/test'

test.beforeEach(({ platform }) => platform.reset())

test('two guests sign together on stage, although one came after the launch, and the host signs for both', async ({
  person,
  platform,
}) => {
  const sender = { origin: platform.origin, token: (await platform.signIn()).token }
  const [hana, gus, lea] = await Promise.all([
    person('Hana', { signedIn: true }),
    person('Gus', { phone: true }),
    person('Lea', { phone: true }),
    saveTestTemplate(sender, { name: 'Speaker release' }),
  ])
  await hana.enters()
  await gus.enters()
  await hana.launchesContract('Speaker release')
  await hana.reads('1 copy needs your signature.')
  await hana.presses('Next page')
  await gus.reads('Page 2 of 3 · 100%')

  await lea.enters()
  await lea.reads('Page 2 of 3 · 100%')
  await Promise.all([gus.signsOnStage(), lea.signsOnStage()])
  await hana.reads(/2 of 2 participants signed/)
  await hana.reads(/2 copies need your signature/)

  await hana.presses('Sign')
  await hana.fills('Type your signature', 'Hana Host')
  await hana.field(/agree to sign electronically/).check()
  await hana.presses('Sign all 2 copies')
  await Promise.all([gus.reads('Fully Executed'), lea.reads('Fully Executed')])
})
