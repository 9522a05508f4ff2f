export const enginesBridge = {};
