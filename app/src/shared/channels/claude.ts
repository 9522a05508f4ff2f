export const claudeBridge = {};
