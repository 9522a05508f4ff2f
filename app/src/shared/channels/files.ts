export const filesBridge = {};
