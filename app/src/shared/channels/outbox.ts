export const outboxBridge = {};
