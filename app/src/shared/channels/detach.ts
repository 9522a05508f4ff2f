export const detachBridge = {};
