const PNG = /^data:image\/png;base64,[A-Za-z0-9+/]+={0,2}$/

/**
 * Whether a text is the picture of a signature and nothing else: many come from pages that anybody can write to.
 * When a customer has to sign before paying: src/technician/money/signature.ts.
 */
export const isSignature = (value: unknown): value is string => typeof value === 'string' && PNG.test(value)
