// The bot's double of the demo. It runs outside the demo's own network, where a browser reaches its page.
import { startBot } from './doubles/bot.ts';
import { serveBotPage } from './doubles/bot-page.ts';

const bot = await startBot(process.env.VARNOLT_LIVE_SESSION_SOCKET as string);
const { url } = await serveBotPage(bot);
console.log(`Telegram and the phone are played on this page (process ${process.pid}): ${url}`);
// The demo holds the other end: when it is gone, however it went, so is the double.
process.stdin.on('close', () => process.exit(0)).resume();
