export const accessBridge = {};
