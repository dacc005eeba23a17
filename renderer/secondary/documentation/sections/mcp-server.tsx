import { Callout, Lead } from "../blocks";

export function McpServerSection() {
  return (
    <>
      <Lead>
        Through MCP, an AI client on your desktop can make audio in Tolmira, find it and open it.
      </Lead>

      <h2>Connecting a client</h2>
      <ol>
        <li>
          <strong>Switch it on.</strong> In Settings, turn on <em>Enable MCP</em>. The state changes
          from <em>Disabled</em> to <em>Ready to connect</em>.
        </li>
        <li>
          <strong>Choose your client.</strong> Under <em>Connect a desktop AI</em>, pick{" "}
          <em>Claude Desktop</em>, <em>Codex / ChatGPT</em> or <em>Generic stdio</em>.
        </li>
        <li>
          <strong>Copy the configuration.</strong> Paste it into the client’s MCP settings as it
          stands.
        </li>
        <li>
          <strong>Restart the connection.</strong> Some clients need a restart of their own for
          that.
        </li>
        <li>
          <strong>Ask for a sound.</strong> The client chooses the words, the title and the recipe.
          Qwen is not used.
        </li>
      </ol>
      <Callout>
        Only clients on this machine can connect, not those in a browser or on a phone. The client
        starts a small connector in the background, which opens Tolmira when it is needed.
      </Callout>

      <h2>Local or cloud</h2>
      <p>A client uses the models that you have installed. It never downloads one.</p>
      <p>
        Cloud models cost money, so a client needs three things for them: <em>Cloud generation</em>{" "}
        switched on, that provider’s key saved, and <em>Allow MCP cloud generation</em> switched on.
      </p>
      <h3>Lyria Songs and Samples</h3>
      <p>
        A client can ask Lyria for vocals and lyrics. Lyria 3 Clip is fixed at 30 seconds. A call
        that is repeated with the same request ID returns the existing work, and is not billed
        again.
      </p>

      <h2>Following and refining</h2>
      <p>
        A client’s work shows up under <em>Recent generations</em> and in the libraries, like your
        own. The client can check on it, cancel it, retry it, add a variation, or open it. You play,
        trim and export it in Tolmira.
      </p>

      <h2>When the client can’t connect</h2>
      <ul>
        <li>
          Check that <em>Enable MCP</em> is on.
        </li>
        <li>Open Tolmira once, and finish setup.</li>
        <li>If you have moved Tolmira, copy the configuration again: it holds the path.</li>
        <li>Restart the client, and check that it supports local MCP servers.</li>
      </ul>
    </>
  );
}
