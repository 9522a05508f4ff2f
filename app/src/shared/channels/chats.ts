export const chatsBridge = {};
