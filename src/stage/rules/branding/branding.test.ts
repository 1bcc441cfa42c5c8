/*
 * Checks how partial or malformed brand data is completed on its way from a stored kit to the
 * record that a live room draws from. The expectations use `toMatchObject`, so fields that are not
 * listed may have any value.
 */
import { expect, it } from 'vitest'
import { BRAND_KIT_DEFAULTS, normalizeBrandKit } from './brandKit'
import { brandingOfChosenKit, brandKitToLiveBranding, readLiveBranding } from './liveBranding'

// The kits go in raw, without `normalizeBrandKit`. In the third row the text '3' is no number, so
// the width falls back to 2, and the missing border color takes the primary one.
it.each([
  [{ logos: { square_logo_url: 'a.png' } }, { logoUrl: 'a.png', showLogo: true }],
  [{ frame_settings: { border_width: 0, shadow: false } }, { frameBorderWidth: 0, frameShadow: false }],
  [
    { frame_settings: { border_width: '3' }, colors: { primary: '#111111' } },
    { frameBorderWidth: 2, frameColor: '#111111' },
  ],
  [{ lower_third: { background_color: '' } }, { showLowerThird: true, lowerThirdBackground: false }],
  [{ fonts: { body: 'Lato' } }, { font: 'Inter', captionFont: 'Lato' }],
  [{ overlay_defaults: { watermark_opacity: 0 } }, { watermarkOpacity: 0 }],
  [{ overlay_defaults: { name_tag: { enabled: false } } }, { hideParticipantNames: true }],
])('a kit with %j goes live', (kit, live) => expect(brandKitToLiveBranding(kit)).toMatchObject(live))

it('lets a chosen kit end what the former one hid and colored, but not the size of the logo or the words', () => {
  const former = readLiveBranding({
    ...brandKitToLiveBranding({ overlay_defaults: { name_tag: { enabled: false } } }),
    gradientColor1: '#111111',
    lowerThirdName: 'Hana',
    logoSize: 96,
  })
  // Spreading `chosen` over `former` keeps `lowerThirdName`, because the changes don't contain
  // that key.
  const chosen = brandingOfChosenKit({ logos: { main_logo_url: 'b.png' } }, former)
  expect({ ...former, ...chosen }).toMatchObject({
    hideParticipantNames: false,
    gradientColor1: '#6a1fbf',
    lowerThirdName: 'Hana',
    logoUrl: 'b.png',
    logoSize: 96,
  })
})

it('fills only what a stored kit lacks', () => {
  // The empty `text` color stays, since its key is present, while the number 7 is no usable name.
  expect(
    normalizeBrandKit({
      id: 'k',
      name: 7,
      colors: { text: '', success_color: '#0f0' },
      overlay_defaults: null,
    }),
  ).toMatchObject({
    id: 'k',
    name: '',
    colors: { text: '', accent: '#00c853' },
    overlay_defaults: BRAND_KIT_DEFAULTS.overlay_defaults,
    system_color_auto_flags: { success_color: false, error_color: true },
  })
})

it('draws with whatever another page sent as the brand', () => {
  // The text '9' fails the type check against the number 56, but false passes as a boolean and is
  // kept.
  expect(
    readLiveBranding({ lowerThirdName: {}, logoSize: '9', font: '', showLowerThird: false }),
  ).toMatchObject({
    lowerThirdName: '',
    logoSize: 56,
    font: 'Inter',
    showLowerThird: false,
  })
})
