/** The build turns an imported style sheet into a call of `addStyle` (base/styles.ts). */
declare module '*.css';
