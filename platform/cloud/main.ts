import { CloudStandIn, STAND_IN_KEYS } from "./cloud";

// `npm run cloud [port]`: both providers for a trial by hand, until Ctrl+C.
const { url, env } = await CloudStandIn.start(Number(process.argv[2] ?? 0));
const settings = Object.entries(env).map(([name, value]) => `${name}=${value}`);

console.log(`${url}

Start Tolmira with    ${settings.join(" ")} npm start
Stability API key     ${STAND_IN_KEYS.stability}
Google API key        ${STAND_IN_KEYS.gemini}`);
