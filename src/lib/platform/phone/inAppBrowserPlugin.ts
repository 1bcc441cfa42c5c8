import { registerNativePlugin } from '@/lib/platform/nativePlugins'

/** The system's browser, shown over the phone app. */
export const InAppBrowserPlugin = registerNativePlugin<{
  methods: {
    open: (target: { url: string }) => void
    close: () => void
  }
  events: { browserFinished: undefined }
}>('InAppBrowser')
