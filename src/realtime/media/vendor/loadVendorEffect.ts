import { BUILD_ENV } from '@/lib/settings/buildEnv'
import type {
  BackgroundProcessor,
  CheckedExtension,
  EffectExtension,
  NoiseSuppressionProcessor,
  TouchUpProcessor,
} from '../effects'
import { MediaError } from '../mediaErrors'

interface VendorEffects {
  'noise-suppression': CheckedExtension<NoiseSuppressionProcessor>
  'virtual-background': CheckedExtension<BackgroundProcessor>
  'touch-up': EffectExtension<TouchUpProcessor>
}

/**
 * Loads one of the vendor's effects. They are licensed on their own, so no build carries them: the deployment serves
 * each from its own origin, as a module whose default export is the extension, with its model files in the folder
 * "models" beside it.
 */
export async function loadVendorEffect<Name extends keyof VendorEffects>(
  name: Name,
): Promise<VendorEffects[Name]> {
  const folder = BUILD_ENV.MEDIA_EFFECTS_URL
  if (!folder) throw new MediaError('NOT_SUPPORTED', 'This deployment has no media effects.')
  const base = new URL(`${folder.replace(/\/+$/, '')}/`, window.location.href)
  const { default: Extension } = (await import(/* @vite-ignore */ new URL(`${name}.js`, base).href)) as {
    default: new (options?: { assetsPath: string }) => VendorEffects[Name]
  }
  return name === 'noise-suppression'
    ? new Extension({ assetsPath: new URL('models', base).href })
    : new Extension()
}
