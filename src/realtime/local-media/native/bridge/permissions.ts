import {
  callNativeVoice,
  ensureNativeCameraPermission,
  NATIVE_PERMISSION_PREP,
} from '@/lib/platform/nativeVoice'

/** People take their time over the system's question; only a phone that never answers reaches this limit. */
const PROMPT_TIMEOUT_MS = 180_000

interface Permissions {
  microphone?: string
  bluetooth?: string
}

interface Preparation {
  publish: boolean
  isCurrent?: () => boolean
  /** One of the system's questions is about to show. */
  onPrompt?: () => void
  /** Forgets an earlier refusal of the microphone, and takes `refused` in its place. */
  fresh?: boolean
  refused?: boolean
}

const failure = (code: string, message: string) => Object.assign(new Error(message), { code })

let wasMicrophoneRefused = false
let wasBluetoothAsked = false
let cameraPreparation: Promise<void> | null = null

/** Asks for the microphone and Bluetooth where the page has to. Nobody is asked again for what they refused. */
export async function preparePermissions(preparation: Preparation): Promise<void> {
  const { publish, isCurrent = () => true, onPrompt, fresh = false, refused = false } = preparation
  if (!NATIVE_PERMISSION_PREP) return
  if (fresh) wasMicrophoneRefused = refused

  const whileCurrent = (answer: Permissions | null): Permissions => {
    if (!isCurrent()) throw failure('JOIN_SUPERSEDED', 'Join replaced')
    return answer ?? {}
  }
  const request = async (name: keyof Permissions) => {
    onPrompt?.()
    return whileCurrent(
      await callNativeVoice('requestPermissions', { permissions: [name] }, PROMPT_TIMEOUT_MS),
    )
  }

  let permissions = whileCurrent(await callNativeVoice('checkPermissions'))
  if (publish && permissions.microphone !== 'granted') {
    if (!wasMicrophoneRefused) permissions = await request('microphone')
    wasMicrophoneRefused = permissions.microphone !== 'granted'
    if (wasMicrophoneRefused) throw failure('MIC_PERMISSION_DENIED', 'Microphone permission denied')
  }
  if (wasBluetoothAsked || !permissions.bluetooth?.startsWith('prompt')) return
  wasBluetoothAsked = true
  await request('bluetooth')
}

/** Asks for the camera where the page has to. Callers that come meanwhile share the question. */
export async function prepareCamera(): Promise<void> {
  if (!NATIVE_PERMISSION_PREP) return
  await (cameraPreparation ??= ensureNativeCameraPermission().finally(() => (cameraPreparation = null)))
}
