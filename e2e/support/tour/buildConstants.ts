// The build fills these in; the tables of screens only need them to be there. Import it before them.
Object.assign(globalThis, { __CATALOG_ADDRESSES__: {} })

export {}
