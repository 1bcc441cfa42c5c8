// Defines constants that the build normally sets. The tables of screens import code that reads
// them, so import this first.
Object.assign(globalThis, { __CATALOG_ADDRESSES__: {} })

export {}
