import { installPromiseFinally, installPromiseWithResolvers } from '@/lib/guards/promiseMethods'

// Older web views lack them, and the application's scripts use them from their first line on.
installPromiseFinally()
installPromiseWithResolvers()
