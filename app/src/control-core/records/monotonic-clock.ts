/** The one clock of leases and their deadlines: nanoseconds that never run backwards. */
export const monotonicNs = (): bigint => process.hrtime.bigint();
