import { GIB } from "../../../../shared/byte-units";
import { LARGE_QWEN_MIN_MEMORY_BYTES } from "../../../../shared/prompt-assist-model";
import { APP_THEMES } from "../../../../shared/themes/registry";
import { Lead, Table } from "../blocks";

export function ModelsSettingsSection() {
  return (
    <>
      <Lead>
        <em>Models</em> manages what runs on your machine. <em>Settings</em> has the groups{" "}
        <em>General</em>, <em>API Keys</em>, <em>Storage</em>, <em>Appearance</em>, <em>MCP</em> and{" "}
        <em>Experimental</em>.
      </Lead>

      <h2>Models</h2>
      <p>
        Open a model to see its size, the memory it needs and its license, and to download or delete
        it. In this build the downloads are small stand-ins that come from your own machine.
      </p>
      <Table
        columns={["Model family", "Use"]}
        rows={[
          ["Stable Audio 3 Small Music", "Samples and Tones"],
          ["Stable Audio 3 Small SFX", "Sound FX"],
          ["Stable Audio 3 Medium", "Songs, Samples, Sound FX and Tones"],
          ["Qwen3 1.7B / 4B Instruct", "The assistant for prompts, titles and tags"],
          ["Magenta RealTime 2 Small / Base", "Instruments; listed once they are switched on"],
        ]}
      />
      <p>
        With at least {LARGE_QWEN_MIN_MEMORY_BYTES / GIB} GB of memory, Tolmira prefers Qwen3 4B.
        From 8 to 15 GB it uses 1.7B. Below 8 GB neither is supported.
      </p>

      <h2>Downloads and tokens</h2>
      <p>
        Public models need no account. For a gated one, accept its terms on Hugging Face, and save a
        read token under <em>API Keys</em>. Tolmira stores it encrypted.
      </p>
      <p>
        A download is not a commercial license. Read the model’s <em>License & terms</em> before you
        sell or publish what it makes.
      </p>

      <h2>Storage</h2>
      <p>
        <em>Model storage</em> and the <em>Library</em> can each live on a drive of their own.{" "}
        <em>Change location</em> copies the files there before it switches over. Keep that drive
        connected while you work.
      </p>
      <p>
        <em>Reset to Default</em> brings them back to your home folder, if there is room.
      </p>

      <h2>Appearance</h2>
      <p>
        The themes are {new Intl.ListFormat("en-GB").format(APP_THEMES.map(({ label }) => label))}.
        The <em>Color mode</em> is <em>System</em>, <em>Light</em> or <em>Dark</em>. Instruments
        keep a look of their own.
      </p>

      <h2>Autoplay generations</h2>
      <p>
        With <em>Autoplay generations</em> on, the variation that you have open in the editor plays
        as soon as it is finished.
      </p>

      <h2>System notifications</h2>
      <p>
        <em>System notifications</em> appear only while Tolmira is in the background. Where macOS
        has to allow them too, the switch says so.
      </p>

      <h2>Open-source licenses</h2>
      <p>
        <em>View licenses</em> shows what this build is made of. <em>Check for updates</em> is in
        the same group. It needs a build that has the address of an update feed, and says so if this
        one hasn’t.
      </p>

      <h2>MCP</h2>
      <p>This lets a desktop AI client make and find audio. See “MCP Server”.</p>

      <h2>Cloud generation</h2>
      <ol>
        <li>
          Switch on <em>Cloud generation</em> under <em>Experimental</em>.
        </li>
        <li>
          Save a Stability key, a Google key or both under <em>API Keys</em>.
        </li>
        <li>
          With both, choose the <em>Default cloud provider</em> under <em>Experimental</em>.
        </li>
      </ol>
      <p>
        Tolmira picks a cloud model by itself only when no local one fits. Sound FX and Tones then
        always go to Stability. In the full editor you can choose any model.
      </p>
      <p>
        Stability receives the prompt with its recipe, and a Song’s audio input. Google receives the
        prompt with its recipe, and your lyrics. Each bills your own account.
      </p>

      <h2>Experimental instruments</h2>
      <p>
        The <em>Instruments</em> switch adds that page to the sidebar, and their models to{" "}
        <em>Models</em>.
      </p>
    </>
  );
}
