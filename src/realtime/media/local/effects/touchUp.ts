/*
 * Turns touch-up options into a look for the shared picture effect, and passes its overload on to
 * a callback that the owner may set.
 */
import type { EffectExtension, TouchUpOptions, TouchUpProcessor } from '../../effects'
import { PictureEffect } from './PictureEffect'

class TouchUp extends PictureEffect implements TouchUpProcessor {
  onoverload: (() => void) | null = null

  constructor() {
    super('touch-up')
    // Empty options are neutral: every filter stays at 1 and nothing is softened.
    this.setOptions({})
  }

  setOptions(options: TouchUpOptions) {
    this.setLook({ kind: 'touch-up', options })
  }

  protected override onOverload() {
    this.onoverload?.()
  }
}

export const loadTouchUp = async (): Promise<EffectExtension<TouchUpProcessor>> => ({
  createProcessor: () => new TouchUp(),
})
