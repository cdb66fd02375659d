require "json"
require "net/http"

module Host
  # A session with the agent server of this process. Its calls wait for frames, so they belong in Host.pump_during.
  class Agent
    def self.open
      agent = new
      yield agent
    ensure
      agent&.close
    end

    def initialize
      instance = File.join(Dir.home, "Library/Application Support/Lumentide/mcp/instances/#{Process.pid}.json")
      raise "The agent server doesn't run." unless File.exist?(instance)

      @url = URI.parse(JSON.parse(File.read(instance))["url"])
      @headers = { "Content-Type" => "application/json", "Accept" => "application/json, text/event-stream" }
      request("initialize", protocolVersion: "2025-06-18", capabilities: {},
              clientInfo: { name: "Test host", version: "1" })
    end

    # The tool's whole result, also one that tells of an error.
    def call(name, **arguments) = request("tools/call", name:, arguments:)

    # The texts of the result, each read as JSON. Raises the tool's error.
    def call_json(name, **arguments)
      result = call(name, **arguments)
      texts = result["content"].filter_map { |item| item["text"] }
      raise "#{name}: #{texts.join(' ')}" if result["isError"]

      texts.map { |text| JSON.parse(text) }
    end

    def request(method, **params)
      body = JSON.generate(jsonrpc: "2.0", id: 1, method:, params:)
      response = connect { |http| http.post(@url.path, body, @headers) }
      @headers["Mcp-Session-Id"] ||= response["Mcp-Session-Id"]
      answer = JSON.parse(response.body)
      answer["result"] or raise "#{method}: #{answer.dig('error', 'message')}"
    end

    def close = connect { |http| http.delete(@url.path, @headers) }

    private

    # Never through a proxy.
    def connect(&) = Net::HTTP.start(@url.host, @url.port, nil, read_timeout: nil, &)
  end
end
