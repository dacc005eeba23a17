import { API_AUTH_HEADER, type ApiSession } from "../../shared/api";

interface ApiAnswer<Body> {
  status: number;
  body: Body;
}

/** The local API with the main window's session. The verbs throw unless the host says yes. */
export class ApiClient {
  constructor(readonly session: ApiSession) {}

  get = <Body = unknown>(path: string) => this.#succeed<Body>("GET", path);
  delete = <Body = unknown>(path: string) => this.#succeed<Body>("DELETE", path);
  post = <Body = unknown>(path: string, body?: unknown) => this.#succeed<Body>("POST", path, body);
  put = <Body = unknown>(path: string, body?: unknown) => this.#succeed<Body>("PUT", path, body);
  patch = <Body = unknown>(path: string, body?: unknown) =>
    this.#succeed<Body>("PATCH", path, body);

  /** For requests that may be refused. */
  async request<Body = unknown>(
    method: string,
    path: string,
    body?: unknown,
  ): Promise<ApiAnswer<Body>> {
    const response = await this.fetch(path, {
      method,
      ...(body !== undefined && {
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify(body),
      }),
    });
    const text = await response.text();
    return { status: response.status, body: text === "" ? undefined : JSON.parse(text) };
  }

  fetch(path: string, init: RequestInit = {}) {
    const headers = { [API_AUTH_HEADER]: this.session.authToken, ...init.headers };
    return fetch(this.session.baseUrl + path, { ...init, headers });
  }

  async #succeed<Body>(method: string, path: string, sent?: unknown) {
    const { status, body } = await this.request<Body>(method, path, sent);
    if (status >= 400)
      throw new Error(`${method} ${path} answered ${status}: ${JSON.stringify(body)}`);
    return body;
  }
}
