type CreateOffer = (this: RTCPeerConnection, ...details: unknown[]) => Promise<RTCSessionDescriptionInit>

const hooks = new WeakSet<object>()

/** Without this extension a phone turns its frames upright itself, so recordings and streams never lie sideways. */
const withoutOrientation = (offer: RTCSessionDescriptionInit): RTCSessionDescriptionInit => ({
  type: offer.type,
  sdp: offer.sdp?.replace(/^a=extmap:\S+ urn:3gpp:video-orientation\r?\n/gm, ''),
})

/** Rewrites every offer that is made on the page, also those of the media network. Installs itself once. */
export function installOfferRewriteHook(): void {
  const prototype = globalThis.RTCPeerConnection?.prototype as { createOffer?: unknown } | undefined
  const original = prototype?.createOffer as CreateOffer | undefined
  if (!prototype || !original || hooks.has(original)) return
  const createOffer: CreateOffer = function (first, ...rest) {
    if (typeof first !== 'function') return original.call(this, first).then(withoutOrientation)
    const onOffer = (offer: RTCSessionDescriptionInit): unknown => first(withoutOrientation(offer))
    return original.call(this, onOffer, ...rest)
  }
  hooks.add(createOffer)
  prototype.createOffer = createOffer
}
