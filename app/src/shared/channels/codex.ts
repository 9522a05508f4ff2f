export const codexBridge = {};
